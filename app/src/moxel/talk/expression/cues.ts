/**
 * NAME     cues: the English word patterns that suggest a gesture or a tone
 * PURPOSE  Body language is read from a reply's words, without a model call.
 * SCOPE    The patterns, and the text forms that they are tested on
 * NOTES    `fold` and `neutralise` keep every offset, so that a match can be timed with the voice.
 */
export const SHORT_SENTENCE_WORDS = 6;
export const LONG_SENTENCE_WORDS = 12;

/** Lanes whose replies point at nothing on the screen. */
export const NO_TARGET_LANES: ReadonlySet<string> = new Set(["chat", "general", "rewrite"]);

/** Punctuation and filler words before a sentence's opening word. */
const LEAD = String.raw`^[^\p{L}\p{N}]*(?:(?:oh|ah|well|so|and|but|okay|ok),? +)*`;
const LEAD_RE = new RegExp(LEAD, "u");

/** `\b` knows only unaccented letters: it would find "hi" in "Hiện". */
const START = String.raw`(?<![\p{L}\p{M}\p{N}_])`;
const END = String.raw`(?![\p{L}\p{M}\p{N}_])`;
const anywhere = (words: string) => new RegExp(`${START}(?:${words})${END}`, "u");
/** The lead is a look-behind, so that the match begins at the cue. */
const opening = (words: string) => new RegExp(`(?<=${LEAD})(?:${words})${END}`, "u");
/** Only where the words end their clause: "Right, …", but not "Right click it". */
const alone = (words: string) => `(?:${words})(?= *(?:[,.!;:—–]|$))`;

export const GREET_RE = opening(
  "hi|hello|hey|good (?:morning|afternoon|evening)|welcome|nice to (?:meet|see) you",
);
/** A Latin letter that English lacks. The small-talk rules cut a word there, and read "Hiển" as "hi". */
export const FOREIGN_RE = /(?![a-z])\p{Script=Latin}/u;
export const APOLOGY_RE = anywhere(
  "sorry|i apologi[sz]e|apologies|my (?:mistake|bad|fault)|forgive me",
);
export const FAREWELL_RE = anywhere(
  `good ?bye|bye|good night|take care(?! of)|until next time|see you (?:soon|later|tomorrow|around)|${alone("see you")}`,
);
export const CELEBRATE_START_RE = opening(
  `congratulations|congrats|well done|hooray|yay|bravo|(?:great|good|nice) (?:job|work)|${alone("done|all done|all set|success")}`,
);
export const PRAISE_START_RE = opening(
  "great|nice|perfect|excellent|awesome|brilliant|wonderful|fantastic|lovely|amazing",
);
export const CELEBRATE_ANY_RE = anywhere(
  "you (?:did|nailed|made) it|(?:it|that) worked|you're all set|congratulations|well done",
);
export const SUBORDINATE_RE = anywhere("if|when|once|unless|until|whether|after|before|as soon as");
export const AGREE_START_RE = opening(
  `yes|yeah|yep|of course|absolutely|got it|that's (?:right|it|correct)|you're (?:right|welcome)|no (?:problem|worries)|${alone("sure|right|exactly|correct|okay|ok|any time|will do")}`,
);
export const HEDGE_RE = anywhere(
  "maybe|perhaps|probably|possibly|might|not (?:quite |entirely )?(?:sure|certain)|i (?:guess|don't know|can't tell)|hard to (?:say|tell)|it depends",
);
export const OFFER_START_RE = opening(
  "i can(?!'t)|i could(?!n't)|i'd be (?:glad|happy) to|happy to|feel free",
);
export const OFFER_ASK_RE = anywhere(
  "(?:would|do) you (?:like|want)|want me to|(?:shall|should|can) i|anything else",
);
export const OFFER_ANY_RE = anywhere("let me know|if you(?:'d)? (?:like|want)|just ask|i can help");
export const THINK_RE = anywhere(
  "hm+|let me (?:think|see|check)|let's see|i (?:think|wonder)|good question",
);
export const DISAGREE_OPEN_RE = opening(
  `nope|not (?:quite|really|exactly)|actually|that's (?:not|wrong)|${alone("no")}`,
);
export const WARN_RE = anywhere(
  "careful|watch out|warning|beware|make sure|don't forget|remember to|important|can't be undone",
);
export const INTENSE_RE = anywhere(
  "really|very|so much|huge|extremely|always|never|incredibl[ey]|definitely",
);
export const DEIXIS_RE = anywhere(
  "(?:right |over |up |down )?here(?!'s)|(?:over|right) there|look at|(?:this|that) (?:one|button|icon|menu|tab|field|bar)|(?:at|on|in) the (?:top|bottom|left|right|corner)",
);
export const SHOWING_OPEN_RE = opening(
  "this|that|these|those|here's|click|press|tap|open|choose|select|notice",
);
export const LIST_OPEN_RE = opening(
  `firstly|secondly|finally|lastly|then|step (?:\\d+|one|two|three)|there are (?:two|three|four|five|\\d+)|${alone("first|second|third|next")}`,
);
export const LIST_MARKER_RE = /\b(?:first|second|third|then|next|after that|finally|lastly)\b/gu;
export const LIST_TAIL_RE = /,[^,]*\b(?:and|or) [^,]+$/u;
export const NEGATION_RE = anywhere(String.raw`no|not|never|cannot|nothing|none|neither|\w+n't`);
export const EXPLAIN_RE = anywhere(
  "because|(?:that|this|which|it) means|that's why|therefore|for (?:example|instance)|in other words|the reason|so that",
);
export const QUESTION_END_RE = /[?？؟]!*["'”’)\]]*$/u;
export const SURPRISE_RE = anywhere(
  "wow|whoa|no way(?! to| of)|what a surprise|surprisingly|didn't expect",
);
export const PRAISE_WORDS_RE = anywhere(
  "great|nice|perfect|excellent|awesome|brilliant|wonderful|fantastic|lovely|amazing|love",
);
export const BAD_NEWS_RE = anywhere(
  "unfortunately|sadly|i'm afraid|bad news|failed|went wrong|(?:didn't|doesn't|won't) work|i (?:can't|cannot|couldn't|wasn't able)|(?:a|the) problem|(?:is|was|are|were) (?:lost|broken)",
);

/** Phrases that only sound negative. */
const HARMLESS_RE =
  /\b(?:no (?:problem|worries|need|trouble)|not (?:a problem|at all|bad|only|just)|don't worry|why not|(?:i )?can't wait|never mind|nothing (?:failed|went wrong|was lost))\b/gu;

/** Lower case with plain apostrophes and spaces, and of the same length. */
export function fold(text: string): string {
  return text
    .replaceAll(/[‘’ʼ]/g, "'")
    .replaceAll(/\s/g, " ")
    .replaceAll(/\p{Lu}/gu, (letter) => {
      const lower = letter.toLowerCase();
      return lower.length === letter.length ? lower : letter;
    });
}

export function neutralise(folded: string): string {
  return folded.replaceAll(HARMLESS_RE, (phrase) => " ".repeat(phrase.length));
}

export function words(folded: string): number {
  return folded.match(/[\p{L}\p{N}][\p{L}\p{M}\p{N}']*/gu)?.length ?? 0;
}

/** Where the sentence's opening word begins. */
export function leadSkip(folded: string): number {
  return LEAD_RE.exec(folded)?.[0].length ?? 0;
}
