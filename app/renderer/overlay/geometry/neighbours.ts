/**
 * NAME     neighbours: pulls a mark's outline in from the controls next to it
 * PURPOSE  A ring around one button does not touch the next.
 * SCOPE    Exports clearOfNeighbours. Pure; native pixels.
 */
import {
  type Box,
  boxesIntersect,
  containsBox,
  growBox,
  intersectBoxes,
  type Pair,
  unionOf,
} from "#page/lib/common/geometry.ts";
import { cleanMark, keepClear } from "#page/lib/moxel/ink/ink-fit/index.ts";
import type { MarkBeat } from "#page/lib/moxel/ink/mark-kit/index.ts";
import { beatBox } from "./shape-boxes.ts";

export interface Surroundings {
  k: number;
  viewBox: { w: number; h: number };
  words: readonly Box[];
  /** The controls that the app reported. */
  controls: readonly Box[];
  /** The surface edges read from the capture, which also show controls that were not reported. */
  edges: readonly Box[];
}

/** From the middle of the mark's line to a neighbour. */
const CLEARANCE_PT = 4.5;
/** An edge this near the marked control is its own rim. */
const OWN_RIM_PT = 2.5;
const EVEN_PAD_PT = 3.5;
const TIGHT_RADIUS_PT = 8;
/** The usual gap between two buttons, and the most by which a button's face exceeds its title. */
const BUTTON_GAP_PT = 7;
const BUTTON_PADDING_PT = 20;

/** Returns the mark itself where it is clear already. */
export function clearOfNeighbours(mark: MarkBeat, around: Surroundings): MarkBeat {
  const { box, parts } = mark;
  if (!box || mark.__menu) return mark;
  const { k, viewBox, words } = around;
  const controls = around.controls.filter((other) => !boxesIntersect(other, box));
  // A mark on mere words is fitted to the other words already, and a near edge is their own button's rim.
  const seen = mark.__grounded ? [...around.edges, ...words, ...paleButtons(box, words, k)] : [];
  const rim = growBox(box, OWN_RIM_PT * k);
  const neighbours = [...controls, ...seen.filter((other) => !boxesIntersect(other, rim))];

  const rebuilt = keepClear(mark, [...words, ...controls], { k, viewBox }) ?? mark;
  if (!parts) return pulledIn(rebuilt, box, neighbours, k);
  return {
    ...rebuilt,
    parts: (rebuilt.parts ?? []).map((part) => pulledIn(part, box, neighbours, k)),
  };
}

/** A pale button leaves no edge in the capture, so words beside a control are taken for the title of one. */
function paleButtons(control: Box, words: readonly Box[], k: number): Box[] {
  const row = growBox(control, (BUTTON_GAP_PT + BUTTON_PADDING_PT) * k, 0);
  const [left, right] = [control.x - BUTTON_GAP_PT * k, control.x + control.w + BUTTON_GAP_PT * k];
  return words
    .filter((word) => boxesIntersect(word, row) && !boxesIntersect(word, control))
    .map((word) => ({ ...word, x: word.x < control.x ? left - word.w : right }));
}

function pulledIn(mark: MarkBeat, thing: Box, neighbours: readonly Box[], k: number): MarkBeat {
  const isOutline = mark.clean === "outline";
  const outline = isOutline ? mark.cleanBox : mark.shape === "rect" ? beatBox(mark) : null;
  if (!outline) return mark;
  const clearance = CLEARANCE_PT * k;
  const near = neighbours.filter((other) =>
    boxesIntersect(other, growBox(outline, clearance + EVEN_PAD_PT * k)),
  );

  const padAlong = (at: "x" | "y", side: "w" | "h") => {
    const level = at === "x" ? growBox(thing, 1e6, 0) : growBox(thing, 0, 1e6);
    const gaps = near
      .filter((other) => boxesIntersect(other, level))
      .map((other) =>
        Math.max(other[at] - thing[at] - thing[side], thing[at] - other[at] - other[side]),
      );
    const gap = Math.min(...gaps.filter((value) => value >= 0));
    return Math.max(gap - clearance, gap / 4);
  };
  const [padX, padY] = [padAlong("x", "w"), padAlong("y", "h")];
  // All sides come in about alike, so that the thing stays centred in an even frame.
  const even = Math.max(EVEN_PAD_PT * k, Math.min(padX, padY));
  if (even === Infinity) return mark;
  const most = growBox(thing, Math.min(padX, even), Math.min(padY, even));
  // The kit draws a loop closer on all sides at once; it may keep some room where there is any.
  const least = growBox(thing, Math.min(padX, EVEN_PAD_PT * k), 0);
  const room = containsBox(outline, thing, 0.1) ? [least] : [];
  const tight = unionOf([intersectBoxes(outline, most) ?? outline, ...room]) ?? outline;
  if (containsBox(outline, tight, 0.1) && containsBox(tight, outline, 0.1)) return mark;
  if (isOutline) return { ...mark, ...cleanMark("outline", tight, { k }), label: mark.label };
  const corners: Pair[] = [
    [tight.x, tight.y],
    [tight.x + tight.w, tight.y + tight.h],
  ];
  // Round ends that close would cut the corners off the thing.
  return { ...mark, coords: corners, rx: Math.min(mark.rx || Infinity, TIGHT_RADIUS_PT * k) };
}
