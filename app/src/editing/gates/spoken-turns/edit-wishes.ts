/**
 * NAME     edit-wishes: wishes and complaints about an edit that name no editing action
 * PURPOSE  "The music is too loud" and "no captions, please" ask for a change as "turn the music down" does.
 * SCOPE    wishesForEdit; pure. It reads a normalised turn without its opening words.
 */
import { anyOf, holds, someWords, whole } from "#main/shared/patterns.ts";

// ---- What a wish speaks of

const PART = anyOf`music|songs?|soundtrack|voices?|sound|audio|speech(?:es)?|words?|sentences?
  |captions?|subtitles?|subs|titles?|font|logo|chapters
  |intro|outro|beginning|start|opening|ending|end
  |cuts?|zooms?|zooming|punch-ins|transitions?|fades?|pauses?|fillers?|b-roll|cutaways
  |picture|colou?rs?|clips?|shots?|scenes?|takes?|parts?|bits?|faces?`;
const OWNED = anyOf`the|my|his|her|their`;
/** "The", "the very last" */
const FEW_WORDS = someWords(0, 4);
const REST = "(?: .+)?";

// ---- How it is, or should be

const A_BIT = `${anyOf`(?:a (?:bit|little)|slightly|much|way|still|just|really|far|kinda|kind of) `}*`;
const BIGGER = anyOf`bigger|smaller|louder|quieter|shorter|longer|brighter|darker|warmer|cooler|calmer|faster|slower
  |tighter|clearer|softer|snappier`;
const LONG = anyOf`long|short|slow|fast|dark|bright|loud|quiet|busy|choppy|jumpy`;
const NOT_PRAISE = `(?!${anyOf`great|good|lovely|perfect|nice|amazing|fine|beautiful|fantastic|brilliant|cool|so good`}(?: |$)).+`;
const SHAPE = anyOf`vertical|horizontal|square|landscape|portrait|(?:in )?black and white
  |(?:under |about |exactly |only )?(?:an?|one|two|three|\d+|thirty|sixty|ninety) (?:seconds?|minutes?)(?: long)?`;

// ---- The wishes

/** "No captions", "there are too many zooms in it", "I'd rather have it without music" */
const MORE_OR_LESS = anyOf`(?:i'd (?:rather|prefer)(?: have)?(?: it)? )?(?:there(?:'s| is| are| was) )?${A_BIT}
  (?:no|not|without|with|less|fewer|more|only|skip(?! to )|too many|too much|not enough) ${FEW_WORDS}(?!words?(?: |$))${PART}${REST}`;
/** "Too long", "it's way too loud" */
const TOO = anyOf`(?:it's |that's |it is |this is )?${A_BIT}too ${LONG}${REST}`;
/** "You forgot the logo", "you cut off my last word" */
const YOU_DID = anyOf`you (?:missed|forgot) (?:the|an?) ${FEW_WORDS}${PART}${REST}|you (?:cut off|left in|cut out|cut too) .+`;
/** "The title is spelled wrong" */
const SPELLED = anyOf`(?:.+ )?(?:spelled|spelt) (?:wrong|with) ?.*`;

/** "Can the music be quieter", "louder", "I need it under a minute" */
const IT_SHOULD_BE = anyOf`(?:(?:i|we) (?:want|need)|i'd like|get) it|it (?:should|has to|needs to|must) be|(?:can|could) it be`;
const SHOULD_BE = anyOf`(?:can|could|should) ${OWNED} ${FEW_WORDS}${PART} be .+|${OWNED} ${FEW_WORDS}${PART} should .+
  |${A_BIT}(?:${BIGGER}|(?:more|less) (?:colou?rful|dramatic|boring|zooming|music))
  |(?:(?:i|we) (?:want|need|'d like)|i'd like|get) (?:it )?${A_BIT}${BIGGER}${REST}
  |${IT_SHOULD_BE} (?:down to |to be )?(?:${A_BIT}${BIGGER}|${SHAPE})${REST}
  |(?:in )?black and white`;
/** "I don't like the font", "another song", "something calmer for the ending" */
const DISLIKE = anyOf`(?:i|we) (?:really |still )?(?:don't like|hate|liked|preferred|prefer|want|miss)|i'd like`;
const OTHER = anyOf`${DISLIKE} (?:the|that|this) ${FEW_WORDS}(?:${PART}|version|joke)${REST}
  |(?:(?:an?|some) ?)?(?:another|different|other|new|better|nicer|wrong|${BIGGER}) ${PART}
  |(?:maybe )?something (?:\w+er for the ${PART}${REST}|more [^ ]+)`;
/** "Can it start with the joke", "end on the boat" */
const STARTS_WITH = anyOf`(?:can|could) it (?:start|end|open) .+
  |(?:start|begin|open|end|finish) (?:it |the (?:video|film|edit) )?(?:with|on) (?:the|my|our|a|his|her) .+`;
/** "Slow motion for the jump", "hide my address", "go back to the old version" */
const DO = anyOf`slow motion (?:for|on|at|in) .+|${PART} (?:in|at|on|with) .+|hide (?:(?:my|his|her|their|our) .+|the (?:address|names?|faces?|plates?|numbers?|logos?)(?: .+)?)|let it fade .+
  |undo (?:the|that|my) (?:last )?change|go back to the (?:old|first|last|previous) .+`;

const WISHES_RE = whole`${MORE_OR_LESS}|${TOO}|${YOU_DID}|${SPELLED}|${SHOULD_BE}|${OTHER}|${STARTS_WITH}|${DO}`;

// ---- Remarks, which may be about something else

/** "There's still a long pause at the start" */
const FLAW = anyOf`there(?:'s| is| are) (?:still )?(?:an?|some|lots of) ${FEW_WORDS}
  (?:pauses?|black screen|typos?|hiss|noise|gap|hum|echo|glitch)${REST}`;
/** "The intro's way too long", "the captions cover my face" */
const PART_IS = anyOf`(?:i think |i feel like )?(?:${OWNED}|that|those|these|our) ${FEW_WORDS}${PART}(?: .+?)??
  (?:'s| is| are| isn't| aren't| feels?| sounds?| looks?| seems?| need(?:s|ing)?| covers?| don't| doesn't| keeps?) ${NOT_PRAISE}`;
/** "It's really slow" */
const IT_IS = anyOf`(?:it's|it is|it looks) (?:a (?:bit|little)|kinda|kind of|really|very) (?:${LONG}|boring)`;
/** "I can't hear the birds" */
const NOT_HEARD = anyOf`(?:i|you|we|nobody) (?:can't|can|cannot) (?:hear|read|see) (?!(?:you|me|it|this|that|them)$).+`;

/** It could be the computer's sound. */
const LOUDNESS = "turn it (?:up|down)";

const REMARKS_RE = whole`${FLAW}|${PART_IS}|${IT_IS}|${NOT_HEARD}|${LOUDNESS}`;
/** Makes a remark a wish: "the captions are too small", but not "my voice is gone". */
const FAULT_RE = holds`too [^ ]+|enough|wrong|needs?|covers?|pauses?|typos?`;

/** "The start of the meeting is at three" */
const ELSEWHERE_RE =
  /\b(?:meeting|appointment|headphones|class|school|office|e-?mails?|schedule|spotify|bookmarks?|dock|outside|in here|today|tomorrow|tonight|i have|my (?:throat|phone|computer|laptop))\b/;
/** The patterns try many ways to read a long turn. */
const MAX_LENGTH = 120;

/** `remarks`: the edit is what the user speaks of, so that any remark on it counts. */
export function wishesForEdit(body: string, { remarks = false } = {}): boolean {
  if (body.length > MAX_LENGTH || ELSEWHERE_RE.test(body)) return false;
  const said = body.replace(/(?: (?:please|a bit|a little))+$/, "");
  return WISHES_RE.test(said) || (REMARKS_RE.test(said) && (remarks || FAULT_RE.test(said)));
}
