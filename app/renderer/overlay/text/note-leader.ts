/**
 * NAME     note-leader: a line from a displaced note back to what it is about
 * PURPOSE  A note that had to stand far off still reads as belonging to its subject.
 * SCOPE    Exports noteLeader. Native pixels.
 */
import {
  type Box,
  clamp,
  distanceBetween,
  nearestPoint,
  type Pair,
  type Point,
} from "#page/lib/common/geometry.ts";
import { markLinePoints, wordHits } from "#page/lib/moxel/ink/ink-fit/index.ts";
import { skinOfColor } from "../paint/ink-palette.ts";
import { measuredWords } from "../paint/page-words.ts";
import type { InkBeat, SceneLayer } from "../scene/layer.ts";
import { paintShape } from "../shapes/index.ts";

const NEAR_PT = 12;
const SHORT_OF_ANCHOR_PT = 6;
const CLEARANCE_PT = 1.5;
/** As a fraction of the leader's length. */
const BOW = 0.08;
const GAPS_TRIED = 6;

/** Paints the leader and returns it. Returns null if the note is near, or every course crosses words. */
export function noteLeader(
  layer: SceneLayer,
  note: Box,
  anchor: Point,
  color?: string,
  lineH = 12 * layer.k,
): InkBeat | null {
  const { k } = layer;
  const start = nearestPoint(note, anchor);
  if (distanceBetween(start, anchor) <= NEAR_PT * k) return null;
  const words = measuredWords() ?? [];
  const look = { label: "", color: skinOfColor(color), crisp: true, __grounded: true } as const;
  const leader = [bowed(start, anchor, k), ...alongGaps(note, anchor, words, lineH, k)]
    .map((coords): InkBeat => ({ kind: "shape", shape: "path", coords, handles: [], ...look }))
    .find((beat) => wordHits(markLinePoints(beat), words, CLEARANCE_PT * k).length === 0);
  if (leader) paintShape(layer, leader);
  return leader ?? null;
}

function bowed(start: Point, anchor: Point, k: number): Pair[] {
  const share = 1 - (SHORT_OF_ANCHOR_PT * k) / distanceBetween(start, anchor);
  const [dx, dy] = [(anchor.x - start.x) * share, (anchor.y - start.y) * share];
  return [
    [start.x, start.y],
    [start.x + dx / 2 - BOW * dy, start.y + dy / 2 + BOW * dx],
    [start.x + dx, start.y + dy],
  ];
}

/** Returns courses through the gaps between lines of text, the gap nearest to the anchor first. */
function alongGaps(
  note: Box,
  anchor: Point,
  words: readonly Box[],
  lineH: number,
  k: number,
): Pair[][] {
  const air = Math.min(lineH, 8 * k) / 2;
  const gaps = words
    .filter(({ h }) => h <= 3 * lineH)
    .flatMap(({ y, h }) => [y - air, y + h + air]);
  const from = anchor.x < note.x ? note.x : note.x + note.w;
  const to = anchor.x - Math.sign(anchor.x - from) * SHORT_OF_ANCHOR_PT * k;
  return [...new Set(gaps)]
    .toSorted((a, b) => Math.abs(a - anchor.y) - Math.abs(b - anchor.y))
    .slice(0, GAPS_TRIED)
    .map((y) => [
      [from, clamp(y, note.y, note.y + note.h)],
      [from + 0.15 * (to - from), y],
      [to, y],
    ]);
}
