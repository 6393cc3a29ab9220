/**
 * NAME     pointing: where the character stands to point, write or act
 * PURPOSE  The character's body covers neither the page's words nor its own labels, and stays on the screen.
 * SCOPE    Exports pointLandOffWords, pointNibInTarget, penRoom, actStandSpot and anchorPointsToTarget.
 *          Pure; native pixels.
 */
import {
  type Box,
  boxCenter,
  boxesIntersect,
  clamp,
  containsPoint,
  distanceBetween,
  growBox,
  type Point,
  scaleOf,
  type Size,
  translateBox,
} from "#page/lib/common/geometry.ts";
import type { MarkBeat } from "#page/lib/moxel/ink/mark-kit/index.ts";
import type { ShownBeat } from "#page/lib/moxel/ink/teach-style.ts";
import {
  chipBoxesOverlap,
  coveredArea,
  fitsScreen,
  hasArea,
  isFinitePoint,
  moxelBodyAt,
  screenSide,
  type ScreenSize,
} from "./boxes.ts";

export interface Landing extends ScreenSize {
  /** Where the nib would land if nothing were in the way. */
  land: Point;
  target?: Box | null | undefined;
  k?: number;
  words?: readonly Box[] | null | undefined;
  /** The character's own labels, notes and cards. */
  placed?: readonly Box[] | undefined;
  /** The body's box with the nib at a point. Defaults to moxelBodyAt. */
  bodyOf?: (x: number, y: number) => Box | null;
}

/** Distances from the landing point, in body widths. */
const NEAR_RINGS = [0.25, 0.5, 0.75, 1, 1.5, 2, 3, 4];
const WIDE_RINGS = Array.from({ length: 24 }, (_, i) => (i + 1) / 4);
const DIRECTIONS = 32;

/** Returns the nearest place for the nib at which the body covers nothing, or else the least. */
export function pointLandOffWords(landing: Landing): Point {
  const { land } = landing;
  if (!isFinitePoint(land)) return land;
  const k = scaleOf(landing.k);
  const target = landing.target && landing.target.w >= 0 ? landing.target : null;
  const { words, placed, bodyAt } = surroundingsOf(landing, target);
  const obstacles = [...words, ...placed];
  if (obstacles.length === 0) return land;

  const scored = (at: Point) => {
    const body = bodyAt(at);
    const isAllowed =
      body && fitsScreen(body, landing) && !(target && boxesIntersect(body, target));
    return { at, cost: isAllowed ? coveredArea(body, obstacles) : Infinity };
  };
  const isOnPlaced = (at: Point) => {
    const body = bodyAt(at);
    return !!body && placed.some((box) => boxesIntersect(body, box));
  };
  const unit = moxelBodyAt({ x: 0, y: 0 }, k)?.w ?? 40 * k;

  let best = scored(land);
  if (best.cost === 0) return land;
  for (const at of ringPoints(land, NEAR_RINGS, unit)) {
    const spot = scored(at);
    if (spot.cost === 0) return at;
    if (spot.cost < best.cost) best = spot;
  }

  let fallback = { at: land, cost: Infinity };
  for (const at of ringPoints(land, WIDE_RINGS, unit)) {
    if (isOnPlaced(at)) continue;
    const spot = scored(at);
    if (spot.cost === 0) return at;
    if (spot.cost < fallback.cost) fallback = spot;
  }
  const isBetter = fallback.cost < best.cost || (fallback.cost < Infinity && isOnPlaced(best.at));
  return isBetter ? fallback.at : best.at;
}

function* ringPoints(centre: Point, rings: readonly number[], unit: number): Generator<Point> {
  for (const ring of rings) {
    for (let i = 0; i < DIRECTIONS; i++) {
      const angle = (2 * Math.PI * i) / DIRECTIONS;
      const reach = ring * unit;
      yield { x: centre.x + Math.cos(angle) * reach, y: centre.y + Math.sin(angle) * reach };
    }
  }
}

/** The target's own words are never in the way; a placed box is, even over the target. */
function surroundingsOf({ words, placed, bodyOf, k }: Landing, target: Box | null) {
  return {
    words: (words ?? []).filter(
      (word) => hasArea(word) && !(target && boxesIntersect(word, target)),
    ),
    placed: (placed ?? []).filter(hasArea),
    bodyAt: (at: Point) => (bodyOf ? bodyOf(at.x, at.y) : moxelBodyAt(at, k)),
  };
}

/** Returns the point inside the target at which the body covers the least. */
export function pointNibInTarget(landing: Landing): Point {
  const { land, target } = landing;
  if (!isFinitePoint(land) || !hasArea(target)) return land;
  const { words, placed, bodyAt } = surroundingsOf(landing, target);
  const allowed = growBox(target, -Math.min(2 * scaleOf(landing.k), target.w / 4, target.h / 4));
  const steps = [0, 0.5, 1];
  const candidates = [
    ...(containsPoint(allowed, land) ? [land] : []),
    ...steps.flatMap((v) =>
      steps.map((u) => ({ x: allowed.x + u * allowed.w, y: allowed.y + v * allowed.h })),
    ),
  ];
  const scored = candidates.map((at) => {
    const body = bodyAt(at);
    const covered = body
      ? [coveredArea(body, placed), coveredArea(body, words), fitsScreen(body, landing) ? 0 : 1]
      : [Infinity, Infinity, Infinity];
    return { at, keys: [...covered, distanceBetween(at, land)] };
  });
  return scored.reduce((best, next) => (sortsBefore(next.keys, best.keys) ? next : best)).at;
}

function sortsBefore(keys: readonly number[], others: readonly number[]): boolean {
  const first = keys.findIndex((key, i) => key !== others[i]);
  return (keys[first] ?? 0) < (others[first] ?? 0);
}

export interface PenRoom {
  dx: number;
  dy: number;
  /** Later moves of the block must stay inside this box. */
  bounds: Box;
}

/** Moves a block of writing so that `span`, the box of the writer's whole path, stays on the screen. */
export function penRoom(
  span: { x0: number; y0: number; x1: number; y1: number },
  inkBox: Box,
  screen: Partial<Size>,
  inkBounds: Box,
): PenRoom {
  const along = (axis: "x" | "y", side: "w" | "h", from: number, to: number) => {
    const [at, size] = [inkBox[axis], inkBox[side]];
    const [before, after] = [Math.max(0, at - from), Math.max(0, to - (at + size))];
    const low = Math.max(inkBounds[axis], before);
    const end = Math.min(inkBounds[axis] + inkBounds[side], screenSide(screen[side]) - after);
    return low <= end - size
      ? { shift: clamp(at, low, end - size) - at, start: low, length: end - low }
      : { shift: 0, start: inkBounds[axis], length: inkBounds[side] };
  };
  const across = along("x", "w", span.x0, span.x1);
  const down = along("y", "h", span.y0, span.y1);
  return {
    dx: across.shift,
    dy: down.shift,
    bounds: { x: across.start, y: down.start, w: across.length, h: down.length },
  };
}

export interface Action extends ScreenSize {
  tip?: Point | undefined;
  /** The element to be clicked. */
  bounds?: Box | null | undefined;
  /** The box of the character's own pointer. */
  pointerBox?: Box | null | undefined;
  /** The body's box with the nib at (0, 0). */
  body?: Box | null | undefined;
  k?: number;
}

/** Returns the nib's place beside the spot to be acted on: left of it, else above, right or below. */
export function actStandSpot(action: Action): Point {
  const { tip = { x: 0, y: 0 }, bounds, pointerBox } = action;
  const k = scaleOf(action.k);
  const target =
    bounds && Number.isFinite(bounds.x) && bounds.w >= 0 && bounds.h >= 0
      ? bounds
      : growBox({ ...tip, w: 0, h: 0 }, 6 * k);
  const body = action.body ?? { x: -42 * k, y: -40 * k, w: 42 * k, h: 44 * k };
  const gap = 10 * k;
  const [level, centred] = [boxCenter(target).y - body.h / 2, tip.x - body.w / 2];
  const nibFor = (left: number, top: number): Point => ({
    x: clamp(left, 0, screenSide(action.vbW) - body.w) - body.x,
    y: clamp(top, 0, screenSide(action.vbH) - body.h) - body.y,
  });
  const left = nibFor(target.x - gap - body.w, level);
  const kept = pointerBox ? [target, pointerBox] : [target];
  const isClear = (nib: Point) =>
    !kept.some((box) => chipBoxesOverlap(translateBox(body, nib), box, 4 * k));
  return (
    [
      left,
      nibFor(centred, target.y - gap - body.h),
      nibFor(target.x + target.w + gap, level),
      nibFor(centred, target.y + target.h + gap),
    ].find(isClear) ?? left
  );
}

/** Gives each point that is anchored to the step's target that target's centre, or drops it without one. */
export function anchorPointsToTarget<Beat extends ShownBeat>(beats: readonly Beat[]): Beat[] {
  const shown: readonly ShownBeat[] = beats;
  const outline = shown.find(isGroundedOutline);
  const centre = outline && outlineCentre(outline);
  return beats.flatMap((beat) => {
    if (beat.kind !== "point" || !("anchor" in beat)) return [beat];
    if (!isFinitePoint(centre)) return [];
    return [{ ...beat, x: Math.round(centre.x), y: Math.round(centre.y) }];
  });
}

function isGroundedOutline(beat: ShownBeat): beat is MarkBeat {
  if (beat.kind !== "shape") return false;
  return beat.__grounded === true && !beat.__unresolvedPlaceholder && beat.coords.length >= 2;
}

function outlineCentre({ center, shape, coords: [a, b] }: MarkBeat): Point | null {
  if (isFinitePoint(center)) return center;
  if (!a || !b) return null;
  return shape === "rect" ? { x: (a[0] + b[0]) / 2, y: (a[1] + b[1]) / 2 } : { x: a[0], y: a[1] };
}
