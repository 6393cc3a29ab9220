/**
 * NAME     answer-parts: reads an English or German turn that is made up of answers alone
 * PURPOSE  People answer twice, with thanks or a hesitation between: "Yes, love, that's fine, go ahead." One word that is
 *          no answer makes the turn something else, such as a new request.
 * SCOPE    answerInParts, for a task's card and for a question about an edit; pure
 * NOTES    Any no makes the whole turn a no. "Later" only puts a yes off.
 */
import { GERMAN_AROUND, GERMAN_NO, GERMAN_YES } from "./german-answers.ts";
import { AFTER_YES, CLEAR_YES } from "./yes-phrases.ts";

export type AnswerInParts = "yes" | "no" | "later";

const MAX_WORDS = 20;
const MAX_PART = 9;

const phrases = (text: string): readonly string[] => text.split("|");
const isFiller = (text: string): boolean => FILLERS.some((filler) => filler === text);

/** "Okay" alone may only show that the user has heard the question. */
export const FILLERS = ["ok", "okay", "alright", "all right"] as const;
const YES: ReadonlySet<string> = new Set([
  ...CLEAR_YES.filter((phrase) => !isFiller(phrase)),
  ...GERMAN_YES,
  ...phrases(
    "aye|affirmative|go on then|yes sir|yes ma'am|for sure|i agree|agreed|granted|approved|allowed|permission granted|you have my permission" +
      "|good to go|we're good to go|do the needful|sounds like a plan|happy with that|happy with it|i confirm|confirmed|that is correct",
  ),
]);
const FINE_WITH_RE =
  /^i'm (?:(?:very|quite|totally|perfectly) )?(?:okay|ok|fine|happy|good|cool) with (?:that|it|this|them|those)$/;

const NO: ReadonlySet<string> = new Set([
  ...GERMAN_NO,
  ...phrases(
    "no|nope|nah|stop here|stop there|that's enough|that's enough for today|i don't want them|i don't want those|i don't want these|leave them out|better not|i'd better not|i better not|i told you not to|i asked you not to|don't|do not|never|not|stop|stop it|stop that|cancel|cancel it|cancel that|thanks but no|thanks but no thanks" +
      "|no way|no thanks|no thank you|never mind|nevermind|forget it|forget that|forget about it|leave it|leave that" +
      "|i don't think so|i don't want to|i don't want that|i don't want it|i don't want this" +
      "|i changed my mind|i've changed my mind|i'd rather not|i would rather not|i'd prefer not|i'd prefer not to" +
      "|there's no need|no need|not necessary|that's not necessary",
  ),
]);
const LATER: ReadonlySet<string> = new Set(
  phrases(
    "later|later on|maybe later|tomorrow|better tomorrow|better later|tonight|not tonight|another time|some other time|not now|not right now|not yet|not today" +
      "|leave it for now|leave that for now|hold off|hold off on that|let me think about it|i'll think about it",
  ),
);

/**
 * After one of these, only another yes counts. "Yes, wait a moment" is no yes yet, and "yes, I was on the phone" may
 * answer somebody in the room.
 */
const TAKES_BACK: ReadonlySet<string> = new Set(
  phrases(
    "warte|warte mal|moment|moment mal|mach's gut|mach es gut|danke gut|gut danke|sehr gut danke|on second thought|on second thoughts|probably|don't worry|don't worry about it|no worries" +
      "|i was miles away|i was on the phone|i was away|i've read it|i read it|i checked it|i've checked it|i have" +
      "|they are|he is|she is|there is|we are|we're good|i'm ready|i'm happy|happy|very well|not bad|well done|please do go on",
  ),
);
/** "Yes, it's ready" and "yes, everything's fine" tell somebody how things are. */
const NEWS_RE =
  /^(?:(?:everything(?:'s| is)|(?:they|those|these)(?:'re| are))(?: all)? (?:fine|ok|okay|good|great|well|perfect|ready)|(?:it|they|those|these)(?:'s|'re| is| are)(?: \w+)? (?:ready|well|lovely|wonderful|brilliant|nice|amazing|awesome|fantastic|cheap))$/;
/** A turn that ends with one of these isn't finished: "Okay, so …" */
const UNFINISHED: ReadonlySet<string> = new Set(
  phrases(
    "um|umm|uh|er|erm|hm|hmm|well|so|and|and then|and now|just|actually|honestly|sorry|come on|you know what|i mean|i said|i think|oh|ah|god|my god|goodness|my goodness" +
      "|also|aeh|aehm|lieber|kannst du",
  ),
);

/** These answer nothing by themselves, and don't change what is said around them. */
const AROUND: ReadonlySet<string> = new Set([
  ...FILLERS,
  ...AFTER_YES,
  ...GERMAN_AROUND,
  ...phrases(
    "mm|mhm|mm hmm|uh huh|then|now|please|moxel" +
      "|thanks|thank you|thank you very much|thank you so much|thanks a lot|thanks so much|cheers|no problem" +
      "|not a problem|i think so|i guess|i guess so|i suppose|i suppose so|kindly|right then|right okay|right ok" +
      "|love|mate|dear|darling|sir|madam|buddy|man|bro|immediately|quickly|right now|straight away|already|anyway|today|of course" +
      "|for god's sake|for heaven's sake|for goodness sake|for goodness' sake|go on" +
      "|hurry up|as it is|like that|like this|whenever you're ready|when you're ready|before i change my mind" +
      "|that's what i want to say|that's exactly what i want|that's what i wanted|that's exactly what i wanted|let's" +
      // These may also mean that it is enough, or that somebody may leave.
      "|that'll do|that will do|it'll do|that'll do nicely|good enough|that's good enough|it's fine like that|that's fine like that" +
      "|it's fine as it is|that's fine as it is|off you go",
  ),
]);
const LIKES_RE =
  /^(?:i|we) (?:do |really |quite )*(?:like|love) (?:it|that|this|them|those|these|(?:the|that) (?:plan|price|idea))$/;
/** "That's perfect", "it all looks good to me", "brilliant". */
const PRAISE_RE =
  /^(?:(?:that|it|this|they|those|these|everything|(?:the|that|this) (?:plan|price))(?: all)?(?:'s|'re| is| are| looks?| sounds?| seems?| reads?) |(?:looks?|sounds?|seems?) )?(?:(?:all|really|very|just|absolutely|quite|pretty) )?(?:(?:a )?(?:fair|good|great|okay|fine) (?:price|plan|idea)|fine|good|great|perfect|okay|ok|correct|ready|lovely|wonderful|brilliant|nice|excellent|amazing|awesome|fantastic|fair|reasonable|cheap|(?<= )right)(?: (?:to|for|with|by) me| enough| to go)?$/;

/** "Yeah, good, thanks" answers "How are you?". `text`: as for `answerInParts`; a "thanks" makes no difference. */
export const answersGreeting = (text: string): boolean =>
  /^(?:(?:yes|yeah|yep|oh|okay|ok|all) )*(?:(?:(?:very|really|pretty|quite|all) )?(?:good|fine|well)|not (?:too )?bad)(?: (?:thanks|thank you|cheers|and|you|yourself|mate|love|mum|dad))*$/.test(
    text,
  );

/**
 * `text`: in lower case, without punctuation. `isYes`: takes the orders that are a yes to this question alone, such as
 * "send it".
 */
export function answerInParts(
  text: string,
  isYes: (part: string) => boolean,
): AnswerInParts | null {
  const words = text.replace(/^right (?=yes|send|go|okay|ok)/, "").split(" ");
  if (words.length > MAX_WORDS) return null;
  let answer: AnswerInParts | null = null;
  for (let at = 0; at < words.length;) {
    const part = longestPart(words.slice(at, at + MAX_PART), isYes);
    if (!part) return null;
    if (part.says === "no" || (part.says === "later" && answer !== "no")) answer = part.says;
    else if (part.says === "yes") answer ??= "yes";
    at += part.length;
    const isOpen = part.says === "wait" || (part.says === "unfinished" && at >= words.length);
    if (isOpen && answer === "yes") answer = null;
  }
  return answer;
}

type Part = { says: AnswerInParts | "wait" | "unfinished" | "nothing"; length: number };

function longestPart(words: readonly string[], isYes: (part: string) => boolean): Part | null {
  for (let length = words.length; length > 0; length -= 1) {
    const part = words.slice(0, length).join(" ");
    const isClear = YES.has(part) || FINE_WITH_RE.test(part) || (isYes(part) && !isFiller(part));
    if (isClear) return { says: "yes", length };
    if (LATER.has(part)) return { says: "later", length };
    if (NO.has(part)) return { says: "no", length };
    if (TAKES_BACK.has(part) || NEWS_RE.test(part)) return { says: "wait", length };
    if (UNFINISHED.has(part)) return { says: "unfinished", length };
    if (AROUND.has(part) || PRAISE_RE.test(part) || LIKES_RE.test(part))
      return { says: "nothing", length };
  }
  return null;
}
