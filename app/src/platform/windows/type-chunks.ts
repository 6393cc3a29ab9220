/**
 * NAME     type-chunks: a text as it goes into an app by keys
 * PURPOSE  A Stop lands between two runs, and no run ends inside a letter; erasing takes what was
 *          typed and no more.
 * SCOPE    typeChunks, sharedStart, backspacesFor; pure
 */
let segmenter: Intl.Segmenter | null = null;

/** The first segmenter of a process takes tens of milliseconds, which start-up must not wait for. */
function lettersOf(text: string): Intl.Segments {
  segmenter ??= new Intl.Segmenter(undefined, { granularity: "grapheme" });
  return segmenter.segment(text);
}

/** A letter longer than `max` UTF-16 units is a run of its own. */
export function typeChunks(text: string, max: number): string[] {
  const chunks: string[] = [];
  let chunk = "";
  for (const { segment } of lettersOf(text)) {
    if (chunk && chunk.length + segment.length > max) {
      chunks.push(chunk);
      chunk = "";
    }
    chunk += segment;
  }
  return chunk ? [...chunks, chunk] : chunks;
}

/** Returns the length of the common prefix in UTF-16 units, ending on a whole letter. */
export function sharedStart(a: string, b: string): number {
  const others = lettersOf(b)[Symbol.iterator]();
  let shared = 0;
  for (const { segment } of lettersOf(a)) {
    if (others.next().value?.segment !== segment) break;
    shared += segment.length;
  }
  return shared;
}

/**
 * Returns how many Backspace presses erase the last `units` UTF-16 units, given the known text
 * `before` the caret. One press erases a whole emoji, or one mark of any other letter. Unknown text
 * counts as one press per unit.
 */
export function backspacesFor(before: string, units: number): number {
  const known = units > 0 ? before.slice(-units) : "";
  let presses = units - known.length;
  for (const { segment } of lettersOf(known)) {
    const isPicture = /\p{Extended_Pictographic}|\p{Regional_Indicator}|\u20e3/u.test(segment);
    presses += isPicture ? 1 : Array.from(segment).length;
  }
  return presses;
}
