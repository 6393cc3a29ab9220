/**
 * NAME     words: aligns two transcripts of the same speech
 * PURPOSE  Words already typed must be neither repeated nor lost.
 * SCOPE    joinTranscripts, restAfter. Pure.
 */

/**
 * Merges an earlier transcript with a later one from a sliding window, which may start anywhere, even inside a word.
 */
export function joinTranscripts(before: readonly string[], later: readonly string[]): string[] {
  const [old, now] = [before.map(bare), later.map(bare)];
  let best = { start: -1, alike: 0 };
  for (let start = 0; start < old.length; start++) {
    const alike = now.filter((word, i) => word === old[start + i]).length;
    if (alike > best.alike) best = { start, alike };
  }
  if (best.start < 0) return [...later];
  return [...before.slice(0, best.start + 1), ...later.slice(1)];
}

/** Returns the part of `text` that follows the `known` words. */
export function restAfter(known: readonly string[], text: string): string {
  const words = [...text.matchAll(/\S+/g)];
  const said = words.map(([word]) => bare(word));
  const from = (index: number) => text.slice(words[index]?.index ?? text.length);
  // Match the longest suffix of the known words: earlier ones may have been transcribed differently.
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
