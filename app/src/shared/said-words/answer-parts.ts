/**
 * NAME     answer-parts: reads an English turn that is made up of answers alone
 * PURPOSE  People answer twice, with thanks or a hesitation between: "Yes, um, that's fine, go ahead." A yes counts only if
 *          every word of the turn belongs to a part that is known here.
 * SCOPE    answerInParts, WHOLE_YES, answersGreeting and isDoubtful, for a task's card and a question about an edit; pure
 * NOTES    To add a phrase, choose its list by what it does to a yes beside it. If in doubt, leave it out: a missed yes
 *          costs a click, and a false one sends or pays.
 */
import { phrases } from "#main/shared/patterns.ts";

export type AnswerInParts = "yes" | "no" | "later";

/**
 * - "no" and "later" decide the whole turn, wherever they stand.
 * - "yes" agrees to something, "order" says to go on: "Go ahead". "own-order" says what this card does: "Send it".
 * - "nothing" leaves the answer as it is.
 * - "now" leaves an order as it is. Beside a bare yes, it may tell what has changed: "Yes, it's fine now."
 * - "remark" may be said to somebody in the room, and a yes beside it may be about that. Only an order after it counts.
 * - "aside" is a remark after which even "go ahead" may be for somebody else: "No problem, go ahead."
 * - "unfinished" is a remark at the end of a turn ("Okay, so …"), and nothing elsewhere.
 */
type Says =
  | AnswerInParts
  | "order"
  | "own-order"
  | "nothing"
  | "now"
  | "remark"
  | "aside"
  | "unfinished";

const MAX_WORDS = 20;
const MAX_PART_WORDS = 9;

/** "Okay" alone may only show that the user has heard the question. */
export const FILLERS = phrases("ok|okay|alright|all right");

// ---- Answers

/** A card and the price of an edit understand the same yes. Each adds the words of its own question. */
export const CLEAR_YES = phrases(
  "yes|yeah|yep|yup|sure|ok|okay|of course|go ahead|do it|do that|go for it|please do|let's do it|absolutely" +
    "|definitely|alright|all right|certainly|by all means|that's fine|that is fine|fine by me|fine with me|that works|works for me" +
    "|that works for me|sounds good|sounds great|sounds good to me|that would be great|that would be lovely",
);

/** Without a yes before them, these may be a no ("That's okay") or no answer at all ("Great"). */
export const AFTER_YES = phrases(
  "that's okay|that's ok|that's right|that's correct|correct|it's okay" +
    "|it's ok|it's fine|that would be nice|that'd be nice|that would be good" +
    "|that's what i want|i'm happy with it|i'm happy with that|you can|please|exactly|fine|right away",
);

const ORDERS = phrases(
  "go ahead|let's go ahead|go for it|let's go for it|go on then|do it|do that|just do it|please do|please do it|please do that" +
    "|let's do it|do the needful",
);
const YES = [
  ...[...CLEAR_YES].filter((phrase) => !FILLERS.has(phrase)),
  ...phrases(
    "haan|ji haan|yes i do|yes i'm sure|yes why not|sure why not|yeah why not|no objection|no objections" +
      "|aye|affirmative|for sure|sounds like a plan" +
      "|i agree|agreed|i confirm|confirmed|that is correct|approved|granted|allowed|permission granted|you have my permission" +
      "|happy with that|happy with it",
  ),
];
const FINE_WITH_RE =
  /^i'm (?:(?:very|quite|totally|perfectly) )?(?:okay|ok|fine|happy|good|cool) with (?:that|it|this|them|those)$/;

const NO = [
  ...phrases(
    "no|nope|nah|let's not|no way|no thanks|no thank you|thanks but no|thanks but no thanks|never|not|don't|do not" +
      "|stop|stop it|stop that|stop here|stop there|that's enough|that's enough for today|cancel|cancel it|cancel that" +
      "|never mind|nevermind|forget it|forget that|forget about it|leave it|leave that|leave them out" +
      "|i don't think so|i don't want to|i don't want that|i don't want it|i don't want this|i don't want them" +
      "|i don't want those|i don't want these|i told you not to|i asked you not to|i changed my mind|i've changed my mind" +
      "|better not|i'd better not|i better not|i'd rather not|i would rather not|i'd prefer not|i'd prefer not to" +
      "|there's no need|no need|not necessary|that's not necessary|i'm afraid not|i am afraid not|afraid not|unfortunately not",
  ),
];
const LATER = phrases(
  "later|later on|maybe later|better later|tomorrow|better tomorrow|tonight|not tonight|another time|some other time" +
    "|not now|not right now|not yet|not today|leave it for now|leave that for now|hold off|hold off on that" +
    "|let me think about it|i'll think about it",
);

// ---- What stands around an answer

const COURTESY = phrases(
  "please|kindly|moxel|thanks|thank you|thank you very much|thank you so much|thanks a lot|thanks so much|cheers" +
    "|right now|immediately|straight away|mm|mhm|mm hmm|uh huh|for god's sake|for heaven's sake|for goodness sake" +
    "|that would be kind|that would be very kind|that would be kind of you|that would be very kind of you" +
    "|if you would|if you would be so kind|i'd be grateful|i would be grateful|i'd be very grateful|i would be very grateful",
);
const NOW = phrases("now|then|already|quickly");
const UNFINISHED = phrases(
  "um|umm|uh|er|erm|hm|hmm|oh|god|my god|goodness|my goodness|well|actually|honestly|you know what|i mean",
);

// ---- Remarks

const TO_SOMEBODY = phrases(
  "love|mate|dear|darling|sir|madam|ma'am|buddy|off you go|go on|hurry up|you can do it|you can make it|you may" +
    "|like that|like this|well done|yeah yeah yeah" +
    "|haan ja", // Hindi: "Yes, go"
);
/** To a caller, or when two people begin to speak at once. */
const AFTER_YOU = phrases(
  "sorry|don't worry|don't worry about it|no worries|no problem|not a problem|i was miles away|i was on the phone|i was away" +
    "|sorry go ahead|sorry please go ahead|sorry go on|sorry please go on|sorry carry on|do go ahead|please do go ahead" +
    "|do go on|please do go on",
);
const DOUBTS = phrases(
  "uh uh|mm mm|i'm sure|probably|i think|i think so|i guess|i guess so|i suppose|i suppose so" +
    "|on second thought|on second thoughts",
);
/** "Yes, that'll do" may mean that it is enough. */
const ENOUGH = phrases(
  "that'll do|that will do|it'll do|that'll do nicely|good enough|that's good enough" +
    "|as it is|it's fine like that|that's fine like that|it's fine as it is|that's fine as it is",
);
const NEWS = phrases(
  "i've read it|i read it|i checked it|i've checked it|i have" +
    "|they are|he is|she is|it is|there is|we are|we're good|all good|good to go|we're good to go|i'm ready|i'm happy|happy" +
    "|very well|not bad|today|that's what i want to say",
);
/** "It all looks good to me", "everything's fine", "brilliant", "that's a fair price". */
const VERDICT_RE = new RegExp(
  "^(?:(?:that|it|this|they|those|these|everything|(?:the|that|this) (?:plan|price))(?: all)?(?:'s|'re| is| are| looks?| sounds?| seems?) )?" +
    "(?:(?:all|really|very|just|absolutely|quite|pretty) )?" +
    "(?:fine|ok|okay|good|great|well|perfect|ready|correct|lovely|wonderful|brilliant|nice|excellent|amazing|awesome|fantastic|fair|reasonable|cheap" +
    "|(?:a )?(?:fair|good|great) (?:price|plan|idea))(?: (?:to|for|with|by) me| enough)?$",
);
const LIKES_RE =
  /^(?:i|we) (?:do |really |quite )*(?:like|love) (?:it|that|this|them|those|these|(?:the|that) (?:plan|price|idea))$/;

/** Agrees with what somebody has said, or lets a child have something. */
const OF_COURSE_RE =
  /^(?:of course|certainly|absolutely|definitely) (?:that's (?:right|correct)|it's (?:fine|okay|ok))$/;

/** In the order of precedence, for a phrase that stands in two lists. */
const PARTS: readonly (readonly [Says, Iterable<string>])[] = [
  ["order", ORDERS],
  ["yes", YES],
  ["later", LATER],
  ["no", NO],
  ["remark", [...TO_SOMEBODY, ...DOUBTS, ...ENOUGH, ...NEWS]],
  ["aside", AFTER_YOU],
  ["unfinished", UNFINISHED],
  ["now", NOW],
  ["nothing", [...FILLERS, ...AFTER_YES, ...COURTESY]],
];
const SAYS: ReadonlyMap<string, Says> = new Map(
  PARTS.toReversed().flatMap(([says, list]) => [...list].map((phrase) => [phrase, says] as const)),
);

/**
 * Each counts only as the whole turn, in lower case and without punctuation. With one more word, it may be said to
 * somebody in the room: "Yes, perfect, thank you."
 */
export const WHOLE_YES = phrases(
  "yes perfect|yeah perfect|yes fine|yeah fine|i'd like that|i would like that|yes i'd like that|yes i would like that",
);

/** "Ready? Yes" may be two people talking, and "♪ Yeah ♪" is a song. Neither approves anything. */
export const isDoubtful = (transcript: string): boolean => /[?？♪♫]/u.test(transcript);

/** "Yeah, good, thanks" answers "How are you?". `text`: as for `answerInParts`; a "thanks" makes no difference. */
export const answersGreeting = (text: string): boolean =>
  /^(?:(?:yes|yeah|yep|oh|okay|ok|all) )*(?:(?:(?:very|really|pretty|quite|all) )?(?:good|great|fine|well)|not (?:too )?bad)(?: (?:thanks|thank you|very much|a lot|cheers|and|you|yourself|mate|love|mum|dad))*$/.test(
    text,
  );

/**
 * `text`: in lower case, without punctuation. `isOrder`: takes the orders that are a yes to this question alone, such as
 * "send it".
 */
export function answerInParts(
  text: string,
  isOrder: (part: string) => boolean,
): AnswerInParts | null {
  const words = text.replace(/^right (?=yes|send|go|okay|ok)/, "").split(" ");
  if (words.length > MAX_WORDS) return null;
  let refusal: "no" | "later" | null = null;
  let isOrdered = false;
  let hasAside = false;
  let hasYes = false;
  let isBare = true;
  for (let at = 0; at < words.length;) {
    const part = longestPart(words.slice(at, at + MAX_PART_WORDS), isOrder);
    if (!part) return null;
    at += part.length;
    const says = part.says === "unfinished" && at >= words.length ? "remark" : part.says;
    if (says === "no" || (says === "later" && refusal === null)) refusal = says;
    if (says === "yes") hasYes = true;
    if (says === "own-order" || (says === "order" && !hasAside)) isOrdered = true;
    if (says === "remark" || says === "aside") isOrdered = false;
    if (says === "remark" || says === "aside" || says === "now") isBare = false;
    if (says === "aside") hasAside = true;
  }
  return refusal ?? (isOrdered || (hasYes && isBare) ? "yes" : null);
}

function longestPart(
  words: readonly string[],
  isOrder: (part: string) => boolean,
): { says: Says; length: number } | null {
  for (let length = words.length; length > 0; length -= 1) {
    const says = saysOf(words.slice(0, length).join(" "), isOrder);
    if (says) return { says, length };
  }
  return null;
}

function saysOf(part: string, isOrder: (part: string) => boolean): Says | null {
  const says = SAYS.get(part) ?? (FINE_WITH_RE.test(part) ? "yes" : null);
  if (says === "yes") return says;
  if (says !== "order" && isOrder(part) && !FILLERS.has(part)) return "own-order";
  const isRemark = [VERDICT_RE, LIKES_RE, OF_COURSE_RE].some((pattern) => pattern.test(part));
  return says ?? (isRemark ? "remark" : null);
}
