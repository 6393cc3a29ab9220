/**
 * NAME     do-shaped: acts that only their whole phrase tells
 * PURPOSE  "Turn it off" and "watch the trailer" ask for something done; "turn left" and "watch out" do not.
 * SCOPE    DO_SHAPED, each entry matched at the start of an ask
 */
import { anyOf, opens, someWords } from "#main/shared/patterns.ts";
import { APP_NAME } from "../vocabulary.ts";

const EMAIL = anyOf`e ?mails?`;
const WORD = "[^ ]+";

export const DO_SHAPED: readonly RegExp[] = [
  opens`turn (?:on|off|up|down) ${WORD}`,
  opens`turn ${someWords(1, 5)}(?:on|off|up|down|into)`,
  opens`switch (?:on|off) ${WORD}`,
  opens`switch ${someWords(1, 4)}(?:on|off)`,
  opens`set (?:an?|the|my|up|it|this|that|all|\d+|timers?|alarms?|reminders?)`,
  opens`set ${someWords(1, 5)}(?:to|as|at)`,
  opens`start (?:an?|the|my|new|recording|playing|playback|music|screen
    |(?:timer|meeting|call|slideshow|presentation|video)s?)`,
  opens`(?:stop|pause) (?:the|this|my|playing|playback|music|recording
    |(?:song|video|timer|alarm|download|presentation|slideshow|podcast)s?)`,
  opens`make (?:the|this|my|it|that|everything|text|font|window|screen|volume|brightness|a new|new)`,
  opens`make an? (?:new )?(?:copy|backup|(?:folder|note|document|doc|file|playlist|event|reminder|tab|window
    |spreadsheet|presentation|list|calendar event|appointment|meeting|alarm|timer|shortcut|group|album|slide
    |page|sheet|table|reservation|booking)s?)`,
  opens`write (?:(?:back|an?|the|my|this|that|a quick) )?(?:back|${EMAIL}|reply|replies|status|to ?do(?: lists?)?
    |(?:message|note|text|post|tweet|letter|comment|list|shopping list|reminder|review|response|update|invite)s?)`,
  opens`write ${someWords(1, 12)}(?:in|into|on) (?:(?:the|my|a) )?(?:${EMAIL}|box|boxes|text box|pages|textedit
    |word|(?:note|document|doc|message|field|form)s?)`,
  opens`check (?:(?:my|the|for|if i have) )?(?:(?:new|any) )?(?:${EMAIL}|mail|inbox|messages|texts|calendar
    |schedule|notifications|voicemails?|weather|forecast|news|scores?|flight status|order status|packages?
    |delivery|deliveries|updates)`,
  opens`watch (?!(?:out|me|this|that|it)(?: |$))${WORD}`,
  opens`listen to (?!(?:me|this|that|it)(?: |$))${WORD}`,
  opens`remind me (?:to|about|at|in|on|tomorrow|tonight|later)`,
  opens`translate (?:this|the|that|my|these|those|whole|entire) (?:(?:whole|entire) )?(?:${EMAIL}
    |(?:web ?page|page|site|website|text|document|doc|message|tab|article|pdf|file|chat|conversation|comment
    |post|review)s?)`,
  opens`(?:sign|log) (?:me|us) (?:up|in|into|out)`,
  opens`register (?:me|us|for|an?)`,
  opens`enroll? (?:me|us|in)`,
  opens`(?:make|create) (?:me )?(?:an? )?(?:new )?(?:account|profile|login)`,
  opens`go through (?!(?:(?:it|this|that|them|everything) with|with me|(?:(?:the|this|that|each|every) )?
    (?:steps?|proof|solution|answer|lesson|maths?|problem|equation|logic|reasoning|theory|concept|chapter
    |homework))(?: |$))${WORD}`,
  opens`compare ${someWords(1, 6)}(?:on|at|from|across) ${WORD}`,
  opens`keep (?:on )?(?:checking|watching|monitoring|refreshing|looking (?:at|for|through)|going through
    |an eye on|tabs on) ${WORD}`,
  opens`put (?:each|every|all|them|everything|both) ${someWords(0, 10)}(?:in|into|onto|on|to)
    (?: (?:an?|the|my|new))* (?:numbers|excel|${EMAIL}|address book|(?:spreadsheet|sheet|table|note|document
    |doc|list|file|folder|calendar|slide|presentation|contact|playlist|album|reminder)s?)`,
  opens`(?:put|pop|stick|pencil|block|book|add|schedule|set up|throw|get) ${someWords(1, 10)}
    (?:on|in|into|to) (?:(?:my|the|our) )?(?:calendar|schedule|diary|agenda)`,
  opens`(?:an? )?(?:(?:new|quick|short) )?(?:message|text|imessage|e ?mail|mail|dm|whatsapp)(?: message)?
    (?: to| for) (?!me |myself )${WORD} ${WORD}`,
  opens`get (?:me )?(?:directions|a ride|tickets?)`,
  opens`put (?:on|this|the|it|that|my|these|those) ${WORD}`,
  opens`clear (?:my|the|all|this|that|out) ${WORD}`,
  opens`mark (?:(?:it|this|that|them|all|everything) |the ${someWords(1, 2)})?(?:all )?as`,
  opens`(?:volume|brightness|sound) (?:up|down|to \d+)`,
  opens`(?:wi ?fi|bluetooth|dark mode|do not disturb|night shift) (?:on|off)$`,
  opens`new (?:tab|window|folder|note|document|e ?mail)(?: please)?$`,
  opens`(?:next|previous) (?:song|track|tab|slide|episode)`,
  opens`(?:directions to|timer for|wake me(?: up)? (?:at|in)|check (?:me|us) in|bring back|hear some)`,
  opens`i need an? (?:reminder|alarm|timer|cab|uber)`,
  opens`let (?!me |us )${someWords(1, 2)}know`,
  opens`(?:tell|ask) (?!me |us |yourself )${someWords(1, 2)}(?:that|i|i'm|i'll|we|we're|we'll|if|whether|to|the|my|our|it's)`,
  opens`(?:tick|untick|number|label|highlight|underline|cross|strike|ring) ${WORD}`,
  opens`check (?:the|this|that) ${someWords(0, 2)}box`,
  opens`mark ${someWords(1, 6)}(?:as ${WORD}|done|complete|read|unread)`,
  opens`(?:jot down|note down|write down|write to) ${WORD}`,
  opens`(?:write|answer) (?!me |us )${someWords(1, 2)}that`,
  opens`write ${someWords(1, 6)}on my`,
  opens`write ${someWords(1, 12)}(?:in|into) (?:the )?(?:cell|column|row)`,
  opens`write an? ${WORD} (?:reminder|e ?mail|mail|message|letter|reply|note|text) to(?! me(?: |$))`,
  opens`(?:shoot|drop|fire off|write) (?!me )${someWords(0, 2)}an? (?:quick )?(?:e ?mail|mail|text|message|note|line|reply)`,
  opens`(?:set me|put) an? (?:reminder|alarm|timer)`,
  opens`don'?t let me forget`,
  opens`remind me (?:every|before|after|this|next|that)`,
  opens`take ${someWords(1, 4)}(?:off|out of|from) (?:the|my|our)`,
  opens`make me an? (?:list|table|copy|note)`,
  opens`get (?:me|us) an? (?:uber|cab|taxi|table)`,
  opens`switch (?:tabs|windows|accounts)`,
  opens`(?:start|kill|stop|pause|check|run) ${APP_NAME}`,
  opens`stop (?:streaming|broadcasting|sharing|downloading|uploading|syncing)`,
  opens`put ${someWords(1, 3)}(?:on (?:mute|silent|repeat|shuffle|do not disturb)|(?:in|into) (?:the|my|a))`,
];
