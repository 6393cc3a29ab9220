/**
 * NAME     highlights: the highlight tags that a user set while filming
 * NOTES    The camera stores them in a box of their own.
 */
const MAX_HIGHLIGHTS = 64;
const MAX_DECLARED = 10_000;

/** Times in milliseconds from the start of the recording. Null for a box that does not read. */
export function readHighlights(bytes: Uint8Array): number[] | null {
  if (bytes.length < 4) return null;
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const count = view.getUint32(0);
  if (count > MAX_DECLARED || 4 + count * 4 > bytes.length) return null;
  const kept = Math.min(count, MAX_HIGHLIGHTS);
  return Array.from({ length: kept }, (_, index) => view.getUint32(4 + index * 4));
}
