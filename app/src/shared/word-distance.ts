/**
 * NAME     word-distance: tells how much two versions of the same words differ
 * PURPOSE  Two recognisers, or a model that corrects one, write some words of a speech differently, and leave some out.
 * SCOPE    Exports prefixDistances, and MISSED, its cost of a missing word.
 */
/** A recogniser misses a short word more easily than it makes one up. */
export const MISSED = 0.5;

/**
 * Returns a row for each length of `words`, from 0 up, with the distance of that many words from each length of `text`.
 * Counts a wrong or an added word as 1. `isInside`: the words can begin anywhere in the text.
 */
export function prefixDistances(
  words: readonly string[],
  text: readonly string[],
  { isInside = false } = {},
): number[][] {
  const rows = [[0, ...text.map((_, at) => (isInside ? 0 : MISSED * (at + 1)))]];
  for (const [count, word] of words.entries()) {
    const row = rows[count] ?? [];
    const next = [count + 1];
    for (const [at, other] of text.entries()) {
      const replaced = (row[at] ?? 0) + (word === other ? 0 : 1);
      next.push(Math.min(replaced, (row[at + 1] ?? 0) + 1, (next[at] ?? 0) + MISSED));
    }
    rows.push(next);
  }
  return rows;
}
