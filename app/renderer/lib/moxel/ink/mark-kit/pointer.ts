/**
 * NAME     pointer: Moxel's own arrow pointer
 * PURPOSE  The user can see where Moxel clicks, and that it is Moxel clicking.
 * SCOPE    pointerMark
 * NOTES    A white rim, and a thin dark one around it, keep the pointer readable on any page.
 */
import type { Point } from "../../script/beats/beat.ts";
import { boxOf, roundToTenth, scaleOf, type Box } from "#page/lib/common/geometry.ts";
import { MOXEL_SKINS, moxelResolveSkin } from "../../character/index.ts";

export interface PointerMark {
  tip: Point;
  /** Closed, native pixels. */
  outline: Point[];
  fill: string;
  edge: string;
  line: string;
  /** The line lies beneath the edge. */
  edgeW: number;
  lineW: number;
  box: Box;
}

/** In points from the tip: an arrowhead with a notch, leaning like any pointer. */
const OUTLINE: readonly Point[] = [
  [0, 0],
  [16.4, 6.2],
  [9.4, 9.4],
  [6.2, 16.4],
  [0, 0],
];
const SCALE = 1.2;
const INK = "#262624";

export function pointerMark(
  tip: Point,
  options: { k?: number; skin?: unknown } = {},
): PointerMark | null {
  const [x, y] = tip;
  if (!Number.isFinite(x) || !Number.isFinite(y)) return null;
  const k = scaleOf(options.k);
  const outline = OUTLINE.map(([dx, dy]): Point => [
    roundToTenth(x + dx * SCALE * k),
    roundToTenth(y + dy * SCALE * k),
  ]);
  const box = boxOf(outline);
  if (!box) return null;
  return {
    tip,
    outline,
    fill: MOXEL_SKINS[moxelResolveSkin(options.skin)],
    edge: MOXEL_SKINS.white,
    line: INK,
    edgeW: 3.2 * k,
    lineW: 4.8 * k,
    box,
  };
}
