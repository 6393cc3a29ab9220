/**
 * NAME     chip-spots: the places for a label beside its own mark
 * PURPOSE  A label touches its mark, so that on a dense list it stays level with its own item.
 * SCOPE    Exports spotsAround, segmentSpots, besideSegment and markAreasOf. Pure; native pixels.
 */
import {
  type Box,
  type Pair,
  type Point,
  type Size,
  usablePoints,
} from "#page/lib/common/geometry.ts";
import type { MarkBeat } from "#page/lib/moxel/ink/mark-kit/index.ts";
import type { ShownBeat } from "#page/lib/moxel/ink/teach-style.ts";
import { hasArea, positiveOr } from "./boxes.ts";
import { segmentsOf } from "./shape-boxes.ts";

/** The level spots come early, because a chip at a list item's corner reads as the next line's label. */
export function spotsAround(mark: Box, { w, h }: Size, gap: number): Point[] {
  const [left, right] = [mark.x - w, mark.x + mark.w];
  const [above, below] = [mark.y - gap - h, mark.y + mark.h + gap];
  const [centred, level] = [mark.x + (mark.w - w) / 2, mark.y + (mark.h - h) / 2];
  return [
    { x: right, y: above },
    { x: right + gap, y: level },
    { x: centred, y: above },
    { x: left - gap, y: level },
    { x: centred, y: below },
    { x: left, y: above },
    { x: right, y: below },
    { x: left, y: below },
  ];
}

const ALONG_SEGMENT = [0.5, 0.4, 0.6, 0.3, 0.7, 0.2, 0.8];
/** A path with more points is a curve, not a set of sides. */
const MAX_CORNERS = 16;

/** Returns top-left corners for a label on either side of a free shape's straight lines, middles first. */
export function segmentSpots(beat: MarkBeat, w: number, h: number, gap: number): Point[] {
  const points = usablePoints(beat.coords);
  const isStraight = ["line", "path", "polygon"].includes(beat.shape) && !beat.mark && !beat.crisp;
  if (!isStraight || !(w > 0 && h > 0) || points.length > MAX_CORNERS) return [];
  const segments = segmentsOf(points, beat.shape === "polygon" || beat.square === true);
  return ALONG_SEGMENT.flatMap((t) =>
    segments.flatMap(([a, b]) =>
      Math.hypot(b[0] - a[0], b[1] - a[1]) > Math.max(w, h) / 2
        ? besideSegment([a, b], t, { w, h }, gap)
        : [],
    ),
  );
}

/** Returns the top-left corners for a label on either side of the line, at the fraction `t` of its length. */
export function besideSegment(
  [[x0, y0], [x1, y1]]: readonly [Pair, Pair],
  t: number,
  { w, h }: Size,
  gap: number,
): Point[] {
  const [dx, dy] = [x1 - x0, y1 - y0];
  const length = Math.hypot(dx, dy);
  if (length === 0) return [];
  const [nx, ny] = [-dy / length, dx / length];
  const reach = positiveOr(gap, 0) + (Math.abs(nx) * w + Math.abs(ny) * h) / 2;
  return [reach, -reach].map((away) => ({
    x: x0 + dx * t + nx * away - w / 2,
    y: y0 + dy * t + ny * away - h / 2,
  }));
}

/** Returns the boxes of the things that the beats mark. */
export function markAreasOf(beats: readonly ShownBeat[]): Box[] {
  return beats.flatMap((beat) => {
    const area = beat.kind === "shape" ? beat.box : beat.kind === "target" ? beat.bounds : null;
    return hasArea(area) ? [{ x: area.x, y: area.y, w: area.w, h: area.h }] : [];
  });
}
