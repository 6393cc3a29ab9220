/**
 * NAME     place: where Moxel and the speech balloon stand, and where Moxel looks
 * PURPOSE  The guide stays in the lane beside the column, so it never covers a control.
 * SCOPE    Pure. Pixels, relative to the guide's own box.
 */
import { clamp, type Point, type Rect } from "../../common/geometry.ts";

/**
 * Computes positions from plain rectangles, with no access to the page. place fits the figure and
 * balloon into the lane right of the content, and gazeAt turns the resulting position into an eye
 * offset. sayWidth is shared with the guide, which needs the same width before it can measure the
 * balloon's height.
 */
export const FIG = { w: 64, h: 65 } as const;
/**
 * Fractions of FIG, so the eyes sit about 30 pixels across and 29 down.
 */
export const EYES = { x: 0.469, y: 0.445 } as const;
/**
 * At reach pixels from the eyes the turn is full; x and y are the largest offsets.
 */
export const GAZE = { reach: 90, x: 2.1, y: 1.8 } as const;
/**
 * Leaves a balloon 148 - 24 - 16 = 108 wide.
 */
export const MIN_LANE = 148;
const GAP = 12;
const SAY_MAX_W = 216;
const SAY_INSET = 16;
const SAY_SPACING = 10;
const UNMEASURED_SAY_H = 60;
const FOOT_H = 56;

interface PlaceInput {
  target?: Rect | null;
  paper?: Rect | null;
  contentRight: number;
  sayH?: number;
  footH?: number;
}

export function place({ target, paper, contentRight, sayH = 0, footH = FOOT_H }: PlaceInput) {
  if (!target || !paper || !isFinite(target) || !isFinite(paper) || !Number.isFinite(contentRight))
    return null;
  const laneWidth = paper.x + paper.width - contentRight;
  if (target.width <= 0 || target.height <= 0 || laneWidth < MIN_LANE) return null;
  const top = paper.y + GAP;
  // The top limit wins over the bottom one, so on a paper too short for both, the item starts at
  // the top and runs past the foot.
  const within = (y: number, height: number) =>
    Math.max(top, Math.min(y, paper.y + paper.height - footH - height));
  const x = contentRight + GAP;
  // Puts the target's middle 60% of the way down the figure: a target at 200, 30 high, gives 215 -
  // 39 = 176.
  const y = within(target.y + target.height / 2 - 0.6 * FIG.h, FIG.h);
  const height = Number.isFinite(sayH) && sayH > 0 ? sayH : UNMEASURED_SAY_H;
  const above = y - height - SAY_SPACING;
  const below = above < top;
  return {
    fig: { x: Math.round(x), y: Math.round(y) },
    say: {
      x: Math.round(x + SAY_INSET),
      y: Math.round(within(below ? y + FIG.h + SAY_SPACING : above, height)),
      width: sayWidth(laneWidth),
      below,
    },
    lane: { x: Math.round(contentRight), width: Math.round(laneWidth) },
  };
}

export function sayWidth(laneWidth: number): number {
  return Math.round(clamp(laneWidth - 2 * GAP - SAY_INSET, 0, SAY_MAX_W));
}

export function gazeAt(figure: Point, target: Rect): Point | null {
  if (!Number.isFinite(figure.x + figure.y) || !isFinite(target)) return null;
  // A target 45 pixels right of the eyes turns them 45 / 90 * 2.1 = 1.05; beyond 90 the turn stays
  // at 2.1.
  const turn = (distance: number, size: number) =>
    Math.round(clamp(distance / GAZE.reach, -1, 1) * size * 100) / 100;
  return {
    x: turn(target.x + target.width / 2 - figure.x - EYES.x * FIG.w, GAZE.x),
    y: turn(target.y + target.height / 2 - figure.y - EYES.y * FIG.h, GAZE.y),
  };
}

/** The balloon never has the character's own colour. */
export function speechSkin(skin: string): "turquoise" | "yellow" {
  return skin === "yellow" ? "turquoise" : "yellow";
}

/**
 * Shadows the global isFinite within this module and takes a whole rectangle.
 */
function isFinite({ x, y, width, height }: Rect): boolean {
  return [x, y, width, height].every(Number.isFinite);
}
