/**
 * NAME     outline: the outline of Moxel's body
 * PURPOSE  Moxel never stands on the ink. The arms are excluded, since a hand may pass over what it
 *          writes.
 * SCOPE    BODY, BODY_EXT, inBody, bodySpans; glyph units
 */

const HEAD = { x: 13.99, y: 28, w: 96.03, h: 76.82, r: 28.81 };
const BOXES = [
  { x: 8.75, y: 58.56, w: 10.48, h: 21.83 }, // the ears
  { x: 104.78, y: 58.56, w: 10.48, h: 21.83 },
  { x: 41.05, y: 97.84, w: 41.9, h: 40.16 }, // torso and feet
];
export const BODY = Object.freeze({ head: HEAD, boxes: BOXES });
export const BODY_EXT = Object.freeze({ x0: 8.75, y0: 28, x1: 115.26, y1: 138 });

/** Whether a place lies in Moxel's body grown by `pad`. */
export function inBody(x: number, y: number, pad = 0): boolean {
  const isIn = (box: { x: number; y: number; w: number; h: number }) =>
    x >= box.x - pad && x <= box.x + box.w + pad && y >= box.y - pad && y <= box.y + box.h + pad;
  if (BOXES.some(isIn)) return true;
  if (!isIn(HEAD)) return false;
  const nearestX = Math.min(HEAD.x + HEAD.w - HEAD.r, Math.max(HEAD.x + HEAD.r, x));
  const nearestY = Math.min(HEAD.y + HEAD.h - HEAD.r, Math.max(HEAD.y + HEAD.r, y));
  return Math.hypot(x - nearestX, y - nearestY) <= HEAD.r + pad;
}

export type Span = [from: number, to: number];

/** The stretches of Moxel's body along a row, or along a column, in order. */
export function bodySpans(at: number, pad = 0, isColumn = false): Span[] {
  const spans: Span[] = [];
  const along = (box: { x: number; y: number; w: number; h: number }) =>
    isColumn
      ? { from: box.y, length: box.h, across: box.x, depth: box.w }
      : { from: box.x, length: box.w, across: box.y, depth: box.h };

  const head = along(HEAD);
  const [start, end] = [head.across, head.across + head.depth];
  if (at >= start - pad && at <= end + pad) {
    const into = Math.max(0, start + HEAD.r - at, at - (end - HEAD.r));
    const r = HEAD.r + pad;
    if (into <= r) {
      const short = r - Math.sqrt(r * r - into * into);
      spans.push([head.from - pad + short, head.from + head.length + pad - short]);
    }
  }
  for (const box of BOXES.map(along)) {
    if (at >= box.across - pad && at <= box.across + box.depth + pad) {
      spans.push([box.from - pad, box.from + box.length + pad]);
    }
  }
  const merged: Span[] = [];
  for (const [from, to] of spans.toSorted((a, b) => a[0] - b[0])) {
    const last = merged.at(-1);
    if (last && from <= last[1]) last[1] = Math.max(last[1], to);
    else merged.push([from, to]);
  }
  return merged;
}
