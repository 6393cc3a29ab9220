/**
 * NAME     last-sentence: finds the last sentence of a text
 * PURPOSE  "Delete last sentence" must erase one sentence, never several, and never half of one.
 * SCOPE    lastSentence. Pure.
 */
import { endsInAbbreviation } from "#page/lib/common/sentence-break.ts";

let segmenter: Intl.Segmenter | null = null;

/** The first segmenter of a process takes tens of milliseconds, which start-up must not wait for. */
function sentencesOf(text: string): Intl.Segments {
  segmenter ??= new Intl.Segmenter("und", { granularity: "sentence" });
  return segmenter.segment(text);
}

/**
 * Sentence ends that the segmenter passes over: an ellipsis, and a full stop before a lower-case word, which is what
 * dictation without cleanup types. Abbreviations such as "e.g." and "etc." are excluded.
 */
const MISSED_END = /(?<!\.\p{L}|\b(?:etc|vs|cf|approx|usw))[.…]["'”’“»)\]]*\s+(?=\S)/gu;

/** More German words follow, often with a capital, at which the segmenter ends a sentence: "z. B. Pflaumen". */
const NO_END =
  /(?<![\p{L}\p{M}])(?:[zZ]\. ?B|[dD]\. ?h|[uU]\. ?a|[zdu]|Hr|Fr|evtl|ggf|inkl|vgl)\.[^\S\r\n]*$/u;

/** Abbreviations that can be a sentence's last word. A capital then follows: "We asked Acme Inc. They agreed." */
const MAY_END = /\b(?:Jr|Inc|Ltd|Corp|Jan|Feb|Apr|Aug|Sept|Oct|Nov|Dec)$/i;

/** "Am 3. Mai": in a German date, the full stop ends no sentence. */
const DAY_BEFORE = /(?<!\d)[0-3]?\d\.[^\S\r\n]*$/;
const MONTH_AFTER =
  /^(?:Januar|Februar|März|April|Mai|Juni|Juli|August|September|Oktober|November|Dezember)(?!\p{L})/u;

/** Returns the last sentence with the whitespace around it. A line break before it is not included. */
export function lastSentence(text: string): string {
  const body = text.trimEnd();
  const sentences = sentencesOf(body);
  const goesOn = (end: number) => {
    const before = body.slice(0, end);
    const after = body.slice(end);
    if (NO_END.test(before) || isAbbreviated(before, after)) return true;
    return DAY_BEFORE.test(before) && MONTH_AFTER.test(after);
  };
  let start = sentences.containing(body.length - 1)?.index ?? 0;
  while (goesOn(start)) start = sentences.containing(start - 1)?.index ?? 0;
  const missed = [...body.slice(start).matchAll(MISSED_END)]
    .map((end) => start + end.index + end[0].length)
    .findLast((end) => !goesOn(end));
  start = missed ?? start;
  while (start > 0 && /[^\S\r\n]/.test(text.charAt(start - 1))) start--;
  return text.slice(start);
}

/** "St. Petersburg", "Dec. 5": the full stop before `after` ends no sentence. */
function isAbbreviated(before: string, after: string): boolean {
  const words = before.replace(/\.[^\S\r\n]*$/, "");
  // "MS" and "CA" are words, "Ms." and "ca." are not.
  if (words === before || /\p{Lu}{2}$/u.test(words) || !endsInAbbreviation(words)) return false;
  return !MAY_END.test(words) || !/^\p{Lu}/u.test(after);
}
