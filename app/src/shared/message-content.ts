/**
 * NAME     message-content: a request without what it wants to be said or written
 * PURPOSE  "Tell Sam I'll be out all afternoon" takes no afternoon, and "ask Ben when he can pay" pays nothing.
 * SCOPE    withoutMessage
 * NOTES    English only. What the user wants done after the message stays.
 */
const VIA = "(?:on|in|via|by|over|using|through)";
const MESSENGERS =
  "(?:whatsapp|slack|telegram|signal|teams|discord|messenger|instagram|linkedin|i?messages?|gmail|mail|outlook)";
const NEXT_ACTS =
  "(?:open|launch|close|quit|add|attach|create|make|write|copy|save|put|search|find|look|play|set|go to|check|turn|switch|start|stop|join|book|order|call|schedule|send|post|upload|download|delete|mute|show|take|pay|buy|transfer|wire|purchase|sort|move|rename)";
/** A message ends where the next order begins, or where its way is named: "tell Sam I'm late on WhatsApp". */
const MESSAGE_END = `(?= ${VIA} ${MESSENGERS}(?: app)?[.!]?$|,? then |,? and (?:then )?${NEXT_ACTS}(?!\\p{L})|, ${NEXT_ACTS}(?!\\p{L})|[.!?;] |$)`;
/** People, as opposed to a thing: "email the file that is open in Word". */
const WHOM =
  "(?!me |us )(?:the (?:whole )?(?:team|group|class|family|client|boss|manager|office|others) |(?!(?:the|an?|this|these|those) )[\\p{L}'-]+ ){1,4}?";
/** A whole sentence as the message, as opposed to a thing to look up: "tell Sam the score in Numbers". */
const SENTENCE =
  "(?!.{1,100} from )(?=(?:(?:i|we|it|he|she|they)(?:['’](?:m|ll|ve|re|d|s))?)(?!\\p{L})|(?:the|my|our) (?!.{1,100} (?:in|on|at) ))";
/** "Text my landlord I'll pay tomorrow", "ask Ben can he pay", "reply yes, I'll buy it" */
const SAID_AT_ONCE =
  "(?=(?:i|we|you|he|she|they|yes|no|sorry|thanks|can|could|will|would|did|does|are|have|has)(?:['’](?:m|ll|ve|re|d|s))?(?!\\p{L}))";
const SOMEONE = "(?!(?:me|us|it|the|an?|this|that|these|those) )(?:(?:my|our) )?[\\p{L}'-]+";
/** The words of a message, after whom it is for. */
const MESSAGE_RE = new RegExp(
  `(?<=(?:^|(?:and|then|please|moxel|you) )(?:(?:(?:text|message|tell|ask|dm|ping|whatsapp|e-?mail|inform|reply to) ${WHOM}|(?:reply|respond|answer|write(?: back)?) )(?:${VIA} \\p{L}+ )?(?:that|saying|asking|if|whether|when) |(?:write|draft|send) (?:[\\p{L}'-]+ ){1,4}?(?:saying|asking) |(?:text|tell) (?!me |us )[\\p{L}'-]+ ${SENTENCE}|(?:(?:text|message|tell|ask|dm|ping|whatsapp|e-?mail|write to) ${SOMEONE}|reply|respond|comment) ${SAID_AT_ONCE}|let ${WHOM}know (?:${VIA} \\p{L}+ )?(?:that )?(?!that |${VIA} ))).{1,400}?${MESSAGE_END}`,
  "giu",
);

/** Write “please pay by Friday” at the bottom. */
const WRITTEN_RE =
  /(?<=(?:^|\P{L})(?:write|type|say|reply|answer|enter|add|put) )(?:“[^”]*”|"[^"]*")/giu;

/** Blanks the message, so that the other words keep their places. */
export function withoutMessage(request: string): string {
  const blank = (found: string) => " ".repeat(found.length);
  return request.replace(WRITTEN_RE, blank).replace(MESSAGE_RE, blank);
}
