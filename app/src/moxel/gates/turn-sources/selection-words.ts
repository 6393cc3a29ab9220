/**
 * NAME     selection-words: whether a turn's words are about the selected text
 * PURPOSE  Text that happens to be selected is sent to the model only when the user refers to it.
 * SCOPE    pointsAtSelection, asksForAnswer, actsElsewhere, for the selection step; pure
 */

const TEXT_NOUN =
  "text|paragraph|sentence|passage|words?|phrase|lines?|part|bit|section|quote|code|snippet|error|message|email|clause";
const NAMED_RE = new RegExp(
  `\\b(?:(?:selected|highlighted) (?:${TEXT_NOUN})|(?:my|the|this) selection|i(?:'ve| have)? (?:just )?(?:selected|highlighted))\\b`,
);
const POINTED_RE = new RegExp(
  `\\b(?:this|that|these) (?:${TEXT_NOUN})\\b|\\b(?:explain|summari[sz]e|translate|define|read|proofread|simplify|check) (?:this|that|it)(?:$| (?:to|in|into|for|out|aloud|please|simply|like)\\b)|\\bwhat does (?:this|that|it) (?:mean|say)\\b|\\b(?:iska|isaka) (?:matlab|arth)\\b|इसका (?:मतलब|अर्थ)`,
);
const ANSWER_RE =
  /\b(?:what|why|who|which|how|is|are|does|explain|summari[sz]e|summary|translate|define|read|check|tell me|mean|matlab|arth)\b|मतलब|अर्थ/;
const PLACE =
  "(?:my|our|(?:(?:the|an?|this) )?(?:new )?(?:notes?|docs?|documents?|e ?mails?|mail|messages?|slack|teams|notion|excel|word|pages|numbers|keynote|powerpoint|outlook|sheets?|spreadsheets?|slides?|calendar|reminders?|lists?|tables?|cells?|files?|folders?|chat|channel|trash|bin|clipboard|cart|basket))";
/** "Put this in German" rewords it. */
const PUT_RE = new RegExp(`\\bput\\b.{1,80}\\b(?:into|in|on) ${PLACE}\\b`);
const ELSEWHERE_RE =
  /\b(?:send|email|mail|post|paste|add|save|share|move|copy|forward)\b.{1,80}\b(?:to|into|in|on|with) (?!me\b)\S/;

const fold = (words: string): string =>
  words
    .toLowerCase()
    .replace(/[‘’]/g, "'")
    .replace(/[^\p{L}\p{M}\p{N}']+/gu, " ")
    .trim();

/** "named": the words say that something is selected. "pointed": they only say "this". */
export function pointsAtSelection(words: string): "named" | "pointed" | null {
  const text = fold(words);
  if (NAMED_RE.test(text)) return "named";
  return POINTED_RE.test(text) ? "pointed" : null;
}

export const asksForAnswer = (words: string): boolean => ANSWER_RE.test(fold(words));

/** "Send this paragraph to Maya" takes the text somewhere, which is a task. */
export const actsElsewhere = (words: string): boolean =>
  [ELSEWHERE_RE, PUT_RE].some((pattern) => pattern.test(fold(words)));
