/**
 * NAME     question-words: decides whether a sentence proposes an action
 * PURPOSE  "Should it be deleted?" proposes it; "I deleted it" and "I won't delete it" do not.
 * SCOPE    Used by the modules that read a run's questions.
 */
import { cutText } from "#page/lib/common/cut-text.ts";
import { toText } from "#main/shared/values.ts";

/** A comma inside a list of verbs ends no clause: "I won't edit, send or share it". */
const CLAUSE_END_RE =
  /[;:–—]| (?:so|but) |,(?!(?: \p{L}+(?: it| them)?,)*(?: \p{L}+(?: it| them)?(?= n?or$))?(?: n?or)?$)/u;

/** Negations, and phrases that substitute another action. */
const NOT_RE =
  /(?<!\p{L})(?:(?<!why )not|cannot|never|neither|nor|nahin?|mat|bina|without|no longer|no need|nothing|instead of|rather than|avoid\p{L}*|stop\p{L}*|unable|refus\p{L}+)(?!\p{L})|n't(?!\p{L})/iu;
/** "should be [deleted]" */
const TO_BE_RE = /(?:^| )(?:be|get)(?: (?:all|both|now|then|also|\p{L}+ly))*$/iu;
/** "want the old ones [deleted]"; "want to see the [deleted] ones" wants something else. */
const WANTED_RE =
  /(?:^| )(?:want|like|prefer|need|have|get) (?!to )(?:.* )?(?!(?:the|an?|any|some|my|your|these|those|recently|of|in|from|was|were|been|is|are)$)\S+$/iu;
/** The action is already done, or is mentioned only as a point in time. */
const SAID_DONE_RE =
  /(?:^| )(?:already|just|finished|done|completed?|after|before|while|when|once|until|by|since|with|about|of)(?: (?:i|we|the|you))?$/iu;
/** Somebody else does it. */
const OVER_RE =
  /(?:^| )(?:you|they|he|she|people|who)(?:'ll)?(?: (?:can|could|will|may|might|should|would|to|have to|need to|want to be able to))?$/iu;

/** True when the words before a verb propose its action. `done` marks a past participle. */
export function proposes(before: string, done: boolean): boolean {
  const clause = (before.split(CLAUSE_END_RE).at(-1) ?? "").trim();
  if (NOT_RE.test(clause)) return false;
  if (done) return TO_BE_RE.test(clause) || WANTED_RE.test(clause);
  return !SAID_DONE_RE.test(clause) && !OVER_RE.test(clause);
}

/** Negations and "without" in the other languages. Question particles ("要不要", a final "không") are not. */
const FOREIGN_NOT_RE = new RegExp(
  "(?<![\\p{L}\\p{M}])(?:" +
    "nicht|nichts|nie|niemals|kein\\p{L}*|ohne|(?:an)?statt|ne|pas|jamais|sans|rien|au lieu|no|nunca|sin|nada|en (?:vez|lugar)|" +
    "non|mai|senza|invece|não|sem|sense|niet|geen|nooit|zonder|inte|ej|utan|aldrig|ikke|uden|uten|aldri|ei|älä|ilman|" +
    "bez|zamiast|nem|nélkül|nu|fără|brez|δεν|μην?|χωρίς|не|без|ні|вместо|замість|değil|yerine|" +
    "ו?(?:לא|בלי|מבלי|ללא)|במקום|و?(?:لا|لن|لم|دون|بدون|عدم)|नहीं|न|मत|बिना|na|tidak|tak akan|jangan|tanpa|bukan|" +
    "không(?! ?\\?)|đừng|chưa(?! ?\\?)|안)(?![\\p{L}\\p{M}])|(?<!\\p{L})n'|" +
    "ない|ません(?!か)|ずに|せず|않|없이|말고|(?<![要是需])不|[没沒别別勿未]|[无無]需|(?<!หรือ)ไม่|อย่า(?!ง)",
  "iu",
);

/** True when a text holds a negation in any language. Used where the grammar is not known well enough to scope it. */
export const containsNegation = (text: string): boolean =>
  NOT_RE.test(text) || FOREIGN_NOT_RE.test(text);

/** True when the words after a verb negate it: "send nothing". */
export const negatedAfter = (after: string): boolean =>
  /^(?:(?:it|them) )?(?:to )?(?:nothing|none|neither|no|nobody|nowhere)(?!\p{L})/iu.test(after);

const CONTROL_RE =
  /^["”']? ?(?:button|key|option|command|menu|icon|link|folder|item|tool|dialog|confirmation|label|list)(?!\p{L})/iu;
const PRESS_RE =
  /(?:^| )(?:press|click|tap|hit|choose|select|use|pick)(?: on)?(?: (?:the|that|its))? ?["“']?$/iu;

/** True when the following words make the verb a control's label: "the Delete button". */
export const namesControl = (after: string): boolean => CONTROL_RE.test(after);
export const pressesControl = (before: string): boolean => PRESS_RE.test(before);

export interface Sentence {
  readonly before: string;
  readonly after: string;
  /** the sentences around it */
  readonly others: string;
}

/** Returns the sentence around a range. A dot inside a name does not end a sentence. */
export function sentenceOf(text: string, from: number, to: number): Sentence {
  const ends = [...text.matchAll(/[?!]+|\.(?= |$)/gu)].map(
    ({ 0: mark, index }) => index + mark.length,
  );
  const start = ends.findLast((end) => end <= from) ?? 0;
  const end = ends.find((one) => one > from) ?? text.length;
  return {
    before: text.slice(start, from).trim(),
    after: text.slice(to, Math.max(to, end)).trim(),
    others: `${text.slice(0, start)} ${text.slice(Math.max(to, end))}`.trim(),
  };
}

/** A card shows this many characters. An approval must not cover text that the user did not see. */
const SHOWN_MAX = 600;

/** Truncates a question to what the card shows, and normalises its spaces and quotes. */
export function plainQuestion(text: unknown): string {
  return cutText(toText(text), SHOWN_MAX)
    .normalize("NFKC")
    .replace(/[‘’]/gu, "'")
    .replace(/\s+/gu, " ")
    .trim();
}
