/**
 * NAME     openers: what people say before a command
 */
const FILLERS =
  "hey|hi|hello|yo|ok|okay|so|um|uh|er|erm|hmm ok|hmm|oh no|oh|right|alright|well|listen|look|actually" +
  "|sorry|please|pls|just|now|and|then|also|oops|whoops|ah|aha|ugh";
const NAMES = "moxel|otter vale";
/**
 * "no" only opens here: "no, stop the edit" is read as "stop the edit".
 */
const ANSWERS = "yes|yeah|yep|yup|no|nah|thanks|thank you|cheers|great|good|fine|perfect|cool|sure";
/**
 * isNoCommand strips these first, so "will you stop the edit" is a command although "will" alone
 * marks a question.
 */
const MANNERS =
  "quickly|quick|kindly|maybe|can you|could you|would you|will you|can we|could we|shall we|let's|lets" +
  "|go ahead and|i want you to|i'd like you to|i would like you to|i need you to|i think you should" +
  "|i think we should|you should|you can|you may|you could|feel free to|we can|we should|time to|i say" +
  "|go on then|go on and|come on";
const HINDI = "yaar|bas|haan|han|theek hai|thik hai|chalo|accha|achha|arre|ji";

export const OPENER = `(?:${[FILLERS, NAMES, ANSWERS, MANNERS, HINDI].join("|")})`;

/**
 * The space or end after each opener keeps "so" from biting into "sounds". Words that are all
 * openers, such as "ok thanks", come out empty.
 */
const OPENED = new RegExp(`^(?:${OPENER}(?: |$)){1,6}`);

/** `words` are normalised, without clause marks. */
export function withoutOpeners(words: string): string {
  return words.replace(OPENED, "").trim();
}
