/**
 * NAME     edit-wishes: wishes and complaints about an edit that name no editing action
 * PURPOSE  "The music is too loud" and "no captions, please" ask for a change as "turn the music down" does.
 * SCOPE    wishesForEdit; pure. It reads a normalised turn without its opening words.
 */
const PART =
  "(?:music|songs?|soundtrack|captions?|subtitles?|subs|titles?|font|logo|colou?rs?|intro|outro|beginning|start|opening|ending|end|cuts?|zooms?|zooming|punch-ins|transitions?|fades?|voices?|sound|audio|picture|clips?|shots?|scenes?|takes?|parts?|bits?|pauses?|fillers?|chapters|b-roll|cutaways|words?|sentences?|speech(?:es)?|faces?)";
const COMPARED =
  "(?:bigger|smaller|louder|quieter|shorter|longer|brighter|darker|warmer|cooler|calmer|faster|slower|tighter|clearer|softer|snappier)";
const SHAPE =
  "(?:vertical|(?:in )?black and white|horizontal|square|landscape|portrait|(?:under |about |exactly |only )?(?:an?|one|two|three|\\d+|thirty|sixty|ninety) (?:seconds?|minutes?)(?: long)?)";
const A_BIT = "(?:(?:a (?:bit|little)|slightly|much|way|still|just|really|far|kinda|kind of) )*";
const FEW_WORDS = "(?:\\S+ ){0,4}?";

const WISHES = [
  // "No captions", "there are too many zooms in it", "still a long pause at the start"
  `(?:i'd (?:rather|prefer)(?: have)?(?: it)? )?(?:there(?:'s| is| are| was) )?${A_BIT}(?:no|not|without|with|less|fewer|more|only|skip|too many|too much|not enough) ${FEW_WORDS}(?!words?(?: |$))${PART}(?: .+)?`,
  `there(?:'s| is| are) (?:still )?(?:an?|some|lots of) ${FEW_WORDS}(?:pauses?|black screen|typos?|hiss|noise|gap|hum|echo|glitch)(?: .+)?`,
  // "The intro's way too long", "the captions cover my face", "can the music be quieter"
  `(?:i think |i feel like )?(?:the|my|his|her|their|that|those|these|our) ${FEW_WORDS}${PART}(?: .+?)??(?:'s| is| are| isn't| aren't| feels?| sounds?| looks?| seems?| need(?:s|ing)?| covers?| don't| doesn't| keeps?) (?!(?:great|good|lovely|perfect|nice|amazing|fine|beautiful|fantastic|brilliant|cool|so good)(?: |$)).+`,
  `(?:can|could|should) (?:the|my|his|her|their) ${FEW_WORDS}${PART} be .+`,
  `(?:it's |that's |it is |this is )?${A_BIT}too (?:long|short|slow|fast|dark|bright|loud|quiet|busy|choppy|jumpy)(?: .+)?`,
  `(?:it's|it is|it looks) (?:a (?:bit|little)|kinda|kind of|really|very) (?:long|short|slow|fast|dark|bright|loud|quiet|busy|choppy|jumpy|boring)`,
  `(?:i|we) (?:(?:really |still )?(?:don't like|hate|liked|preferred|prefer|want|miss)) (?:the|that|this) ${FEW_WORDS}(?:${PART}|version|joke)(?: .+)?`,
  `(?:(?:an?|some) ?)?(?:another|different|other|new|better|nicer) ${PART}|(?:maybe )?something \\w+er for the ${PART}(?: .+)?`,
  // "Louder", "I need it vertical for Instagram", "get it under a minute"
  `${A_BIT}(?:${COMPARED}|(?:more|less) (?:colou?rful|dramatic|boring|zooming|music))`,
  `(?:(?:i|we) (?:want|need|'d like)|i'd like|get) (?:it )?${A_BIT}${COMPARED}(?: .+)?`,
  `(?:(?:(?:i|we) (?:want|need)|i'd like|get) it|it (?:should be|has to be|needs to be|must be)|(?:can|could) it be) (?:down to |to be )?(?:${A_BIT}${COMPARED}|${SHAPE})(?: .+)?`,
  "(?:can|could) it (?:start|end|open) .+|(?:i|you|we|nobody) (?:can't|can|cannot) (?:hear|read|see) (?!(?:you|me|it|this|that|them)$).+",
  `you (?:missed|forgot) (?:the|an?) ${FEW_WORDS}${PART}(?: .+)?`,
  `slow motion (?:for|on|at|in) .+|${PART} (?:in|at|on|with) .+`,
  `(?:start|begin|open|end|finish) (?:it |the (?:video|film|edit) )?(?:with|on) (?:the|my|our|a|his|her) .+`,
  "you (?:cut off|left in|cut out) .+|undo (?:the|that|my) (?:last )?change|go back to the (?:old|first|last|previous) .+",
  "(?:.+ )?(?:spelled|spelt) (?:wrong|with) ?.*|hide (?:the|my|his|her|their|our) .+|let it fade .+|turn it (?:up|down)|(?:in )?black and white",
].join("|");
const WISHES_RE = new RegExp(`^(?:${WISHES})$`);
/** "The start of the meeting is at three" */
const ELSEWHERE_RE =
  /\b(?:meeting|appointment|headphones|class|school|office|e-?mails?|schedule|spotify|bookmarks?|dock|outside|in here|today|tomorrow|tonight|i have|my (?:throat|phone|computer|laptop))\b/;
/** The patterns try many ways to read a long turn. */
const MAX_LENGTH = 120;

export function wishesForEdit(body: string): boolean {
  if (body.length > MAX_LENGTH || ELSEWHERE_RE.test(body)) return false;
  return WISHES_RE.test(body.replace(/(?: (?:please|a bit|a little))+$/, ""));
}
