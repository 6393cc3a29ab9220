/**
 * NAME     core-words: the English phrases for each effect
 * PURPOSE  The other languages are in the effect lexicon.
 * SCOPE    Exports CORE.
 */
export const CORE = {
  money: (
    "buy|buy now|buy it now|purchase|pay|pay now|paying|checkout|check out|reorder|re-order|preorder|pre-order|backorder|buy again|order now|" +
    "place order|place orders|submit order|complete order|confirm order|finish order|send order|finalize order|finalise order|" +
    "complete purchase|confirm purchase|finish purchase|make purchase|" +
    "make payment|submit payment|confirm payment|complete payment|send payment|authorize payment|authorise payment|approve payment|schedule payment|" +
    "confirm subscription|start subscription|activate subscription|renew subscription|confirm membership|start membership|complete booking|confirm booking|make booking|confirm reservation|complete reservation|" +
    "start trial|begin trial|start free trial|begin free trial|try free trial|get free trial|activate trial|" +
    "send money|transfer money|transfer funds|wire money|request money|withdraw money|withdraw funds|add funds|add money|top up|deposit money|" +
    "subscribe now|donate now|upgrade now|book now|reserve now|rent now|renew now|join premium|go premium|get premium|unlock premium|" +
    "place bid|bid now|place bet|place trade|sell shares|buy shares|send tip|leave tip|add tip|pledge now|redeem points|" +
    "issue refund|process refund|send refund|approve refund|confirm refund|refund payment|refund order|refund customer|charge customer|run payroll|submit payroll|approve payroll|process payroll|cash out|chip in|reload card|pay in"
  ).split("|"),
  secret: (
    "show password|reveal password|view password|copy password|fill password|use password|use strong password|use passkey|" +
    "show card number|reveal card number|copy card number|show cvv|show recovery key|reveal recovery key|copy recovery key|" +
    "reveal secret|copy secret|reveal api key|copy api key|reveal key|show secret key|reveal seed phrase|show recovery phrase|" +
    "show api key|view api key|reveal token|show credentials|reveal credentials|show private key|reveal private key|copy private key|export private key|export passwords"
  ).split("|"),
  "del-forever": (
    "delete forever|delete permanently|permanently delete|delete for good|delete immediately|delete now and forever|remove permanently|" +
    "permanently remove|erase permanently|empty trash|empty bin|empty the bin|empty recycle bin|empty deleted items|erase all content|erase all|" +
    "erase disk|erase mac|erase device|wipe device|wipe disk|wipe data|wipe everything|format disk|reformat|factory reset|delete account|close account|reset pc|reset mac|" +
    "delete repository|delete database|drop database|drop table|truncate table|destroy|shred|purge|delete for everyone"
  ).split("|"),
  del: (
    "delete|remove|erase|trash|move to trash|move to bin|move to the bin|move to recycle bin|bin it|throw away|discard|discard draft|" +
    "clear history|clear all|clear data|clear browsing data|uninstall|unpublish|report spam|report junk|mark as spam|unsend|undo send and delete|revoke|terminate|" +
    "empty spam|empty junk|sign out of all devices|sign out everywhere|log out of all devices|log out everywhere"
  ).split("|"),
  out: (
    "send|transfer|send now|send all|resend|post|post now|publish|publish now|share|submit|submit form|tweet|retweet|repost|forward to|broadcast|" +
    "send reply|post reply|post comment|go live|start broadcast|start livestream|notify everyone|invite|send invite|merge pull request|" +
    "request to book|instant book|instantly book|release to production|promote to production|launch campaign|call now|place call|start call|sync changes|create pull request|confirm merge|squash and merge|rebase and merge|transmit|turn in|hand in|start live video|notify customers|notify guests|notify team|notify attendees|notify participants|notify all|email receipt|email customers|mark as shipped|mark as sent|ship order|ship items|fulfill items|fulfil items|fulfill order|fulfil order|finish attempt|finish test|finish exam"
  ).split("|"),
  agree: (
    "vote for|vote against|vote yes|vote no|cast vote|i certify|i declare|i swear|i authorize|i authorise|agree|i agree|accept|accept all|i accept|consent|i consent|approve|sign|sign now|sign here|sign document|adopt and sign|countersign|co-sign|initial here|it's me|that was me|apply signature|adopt signature|" +
    "accept and continue|agree and continue|accept invitation|accept terms|acknowledge|enroll|enrol|rsvp"
  ).split("|"),
  install:
    "install|install now|install update|install updates|update now|update all|reinstall|add extension|get app|update and restart|restart and update|sideload".split(
      "|",
    ),
  grant: (
    "admit|let in|allow|always allow|allow once|allow access|grant|grant access|give access|authorize|authorise|permit|enable access|turn on access|" +
    "trust|trust this computer|anyone with link|allow cookies|share screen|turn off firewall|disable firewall|disable protection|" +
    "disable two factor|turn off two factor|disable 2fa|turn off 2fa|enable macros|enable content|open anyway|run anyway|install anyway|download anyway|keep anyway"
  ).split("|"),
  overwrite: (
    "discard changes|discard all changes|discard edits|abandon changes|throw away changes|lose changes|don't save|do not save|close without saving|quit without saving|leave without saving|quit|force quit|" +
    "overwrite|replace|replace all|replace file|revert|revert to|revert changes|restore version|restore backup|restore from backup|roll back|rollback|reset to defaults|reset settings|reset all|" +
    "force push|force-push|push force|push --force|push -f|hard reset|reset hard|reset --hard|delete changes"
  ).split("|"),
};
