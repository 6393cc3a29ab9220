/**
 * NAME     words: what two hearings of the same speech have in common
 * PURPOSE  words that stand somewhere already are neither typed again nor lost
 * SCOPE    joinHearings, restAfter; pure
 */

/**
 * One text from what was heard before and a later hearing that no longer reaches back to the start. The later one begins
 * anywhere, often inside a word.
 */
export function joinHearings(before: readonly string[], later: readonly string[]): string[] {
  const [old, now] = [before.map(bare), later.map(bare)];
  let best = { start: -1, alike: 0 };
  for (let start = 0; start < old.length; start++) {
    const alike = now.filter((word, i) => word === old[start + i]).length;
    if (alike > best.alike) best = { start, alike };
  }
  if (best.start < 0) return [...later];
  return [...before.slice(0, best.start + 1), ...later.slice(1)];
}

/** What a text says beyond those words. */
export function restAfter(known: readonly string[], text: string): string {
  const words = [...text.matchAll(/\S+/g)];
  const said = words.map(([word]) => bare(word));
  const from = (index: number) => text.slice(words[index]?.index ?? text.length);
  // by the longest run of their last words that is there: the rest may have been heard otherwise
  for (let length = known.length; length > 0; length--) {
    const run = known.slice(-length).map(bare).join(" ");
    const ends = said.flatMap((_, i) =>
      said.slice(i, i + length).join(" ") === run ? [i + length] : [],
    );
    const [nearest] = ends.toSorted(
      (a, b) => Math.abs(a - known.length) - Math.abs(b - known.length),
    );
    if (nearest !== undefined) return from(nearest);
  }
  return from(known.length);
}

function bare(word: string): string {
  return word.toLowerCase().replace(/[^\p{L}\p{M}\p{N}]/gu, "");
}
