/**
 * NAME     rest-spots: where Moxel stands after drawing
 * PURPOSE  Moxel stays near the work without covering ink, labels or the page's words.
 * SCOPE    stepAsideSpot, findClearSpotNearFigure; pure, in native pixels
 */
import { type Box, boxCenter, growBox, type Point } from "#page/lib/common/geometry.ts";
import { clearSpot } from "../geometry/clear-spot.ts";

interface Surroundings {
  /** The ink, and what it marks. */
  obstacles: readonly Box[];
  vbW: number;
  vbH: number;
  /** Avoided wherever a spot allows. */
  words?: readonly Box[];
  /** Labels, notes and cards. */
  placed?: readonly Box[];
  /** The drawn body with the nib at a point. */
  bodyOf?: (x: number, y: number) => Box | null;
}

/** What Moxel has just drawn. */
export type InkKind = "shape" | "text" | "wrapped";

export interface StepAsideOptions extends Surroundings {
  from: Point;
  k: number;
  kind: InkKind;
  half: number;
  /** Returns null instead of a spot that covers something. */
  strict?: boolean;
}

/**
 * The least hop, in points: the body ends up right of the last ink, and above a line of text. After
 * a wrapped note it goes down instead, so that the face does not pass through the earlier lines.
 */
const HOP = { shape: { x: 58, y: 10 }, text: { x: 58, y: -8 }, wrapped: { x: 58, y: 30 } };
const GAP_PT = 10;

/** Returns the nib's place. */
export function stepAsideSpot(options: StepAsideOptions): Point | null {
  const { from, k, kind, half, strict = false } = options;
  const start = { x: from.x + HOP[kind].x * k, y: from.y + HOP[kind].y * k };
  const body = options.bodyOf?.(start.x, start.y) ?? growBox({ ...start, w: 0, h: 0 }, half / 2);
  const { dx, dy, clear } = nearestClear(body, options, GAP_PT * k, GAP_PT * k);
  return clear || !strict ? { x: start.x + dx, y: start.y + dy } : null;
}

export interface ClearSpotOptions extends Surroundings {
  w: number;
  h: number;
  near: Point;
  gap: number;
  margin: number;
}

/** Returns the top-left corner of a free box whose centre is the nib, or null if there is none. */
export function findClearSpotNearFigure(options: ClearSpotOptions): Point | null {
  const { w, h, near, gap, margin } = options;
  const box = { x: near.x - w / 2, y: near.y - h / 2, w, h };
  const nib = boxCenter(box);
  // Most of the box is empty. Keeping only the body clear lets Moxel stay beside the work.
  const body = options.bodyOf?.(nib.x, nib.y) ?? box;
  const { dx, dy, clear } = nearestClear(body, options, gap, margin);
  return clear ? { x: box.x + dx, y: box.y + dy } : null;
}

/** Searches finely nearby, then the whole screen, and only then accepts a place on words. */
function nearestClear(body: Box, around: Surroundings, gap: number, margin: number) {
  const { obstacles, vbW, vbH, words = [], placed = [] } = around;
  const bounds = growBox({ x: 0, y: 0, w: vbW, h: vbH }, -margin);
  const ink = [...obstacles, ...placed].map((box) => growBox(box, gap));
  const all = [...ink, ...words.map((word) => growBox(word, gap / 4))];
  const search = (blocks: readonly Box[]) => {
    const near = clearSpot(body, { bounds, blocks, step: body.w / 5, reach: 4 * body.w });
    if (near.clear) return near;
    return clearSpot(body, { bounds, blocks, step: body.w / 1.5, reach: Math.max(vbW, vbH) });
  };
  const offWords = search(all);
  return offWords.clear || words.length === 0 ? offWords : search(ink);
}
