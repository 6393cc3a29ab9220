/**
 * NAME     sentence-break: tells a full stop from the point of an abbreviation, an initial or an ordinal
 * PURPOSE  "The U.S. economy" is neither spoken nor shown as two sentences.
 * SCOPE    Exports isSentenceBreak, for speech and cards; endsInAbbreviation, for dictation.
 */
const NOT_SENTENCE_END = new Set(
  (
    "e.g. i.e. fig. figs. eq. vs. cf. approx. mr. mrs. ms. dr. prof. st. jr. sr. vol. pp. inc. ltd. corp. jan. feb. " +
    "apr. aug. sept. oct. nov. dec. bzw. ca. mio. mrd. nr. mme. sig. sra."
  ).split(" "),
);
/** Longer than any abbreviation; bounds the look back from each point. */
const WORD_LOOK_BACK = 24;
/** The words before a German ordinal, which a capital follows: "am 12. Dezember", "im 3. Quartal". */
const GERMAN_ORDINAL_RE =
  /(?:^|\s)(?:ab|am|beim|bis|das|dem|den|der|des|die|im|vom|zum|zur|jede[mnrs]?) \d{1,3}$/iu;

/** `before`: the text up to a point. */
export function endsInAbbreviation(before: string): boolean {
  return NOT_SENTENCE_END.has(`${lastWord(before.slice(-WORD_LOOK_BACK)).toLowerCase()}.`);
}

/** `next`: the index of the first non-space character after the punctuation. */
export function isSentenceBreak(
  text: string,
  punctStart: number,
  punct: string,
  next: number,
): boolean {
  if (/[!?]/.test(punct)) return true;
  const before = text.slice(Math.max(0, punctStart - WORD_LOOK_BACK), punctStart);
  const after = text.slice(next, next + 3);
  if (endsInAbbreviation(before)) return false;
  if (punct === "." && isInitial(lastWord(before), before, after)) return false;
  // Many languages write ordinals so: "12. december".
  if (/\d$/.test(before) && /^[\d\p{Ll}]/u.test(after)) return false;
  if (/\bno$/i.test(before) && /^\d/.test(after)) return false;
  if (GERMAN_ORDINAL_RE.test(before)) return false;
  return !(punct.length > 1 && /^[a-z]/.test(after));
}

const lastWord = (before: string): string => /[\p{L}\p{N}.]*$/u.exec(before)?.[0] ?? "";

/** A lone letter ends a sentence ("Press K. Then…"); one beside another initial does not. */
function isInitial(word: string, before: string, after: string): boolean {
  if (/(?:^|[^\p{L}\p{N}])\p{L}\. ?\p{L}$/u.test(before)) return true;
  return /^\p{L}$/u.test(word) && /^\p{L}\./u.test(after);
}
