/**
 * NAME     live-pointer: reads the user's pointer
 * PURPOSE  A flight starts from, and returns to, the place where the user is looking.
 * SCOPE    readCursorNativePx, lastCursorTick, pointerMovedFrom, noteCursorTick
 */
import {
  containsPoint,
  distanceBetween,
  type Point,
  type Size,
} from "#page/lib/common/geometry.ts";
import { api } from "../bridge.ts";
import { inkScale } from "../coordinates.ts";
import { page } from "../page-state.ts";

/** Ticks come every 100 ms, and stop without notice. */
const TICK_FRESH_MS = 500;
const CHASE_LIMIT_PT = 100;

let tickAt = -Infinity;

export function noteCursorTick(at: Point): void {
  page.pointer = isPoint(at) ? at : null;
  tickAt = performance.now();
}

/** In window points. Null when the last tick is too old to trust. */
export function lastCursorTick(): Point | null {
  return performance.now() - tickAt <= TICK_FRESH_MS ? page.pointer : null;
}

/** Resolves `fallback` when the pointer cannot be read, or is on another display. */
export async function readCursorNativePx(viewBox: Size, fallback: Point): Promise<Point> {
  const at = lastCursorTick() ?? (await askMain());
  if (!at) return fallback;
  const native = toNative(at, viewBox);
  return containsPoint({ x: 0, y: 0, ...viewBox }, native) ? native : fallback;
}

async function askMain(): Promise<Point | null> {
  try {
    const at = await api()?.getCursor();
    return at && isPoint(at) ? at : null;
  } catch {
    return null; // the caller has a fallback
  }
}

/** True once the pointer is too far from `aim` (native pixels) to be worth returning to. */
export function pointerMovedFrom(aim: Point, viewBox: Size): boolean {
  const tick = lastCursorTick();
  if (!tick) return false;
  return distanceBetween(toNative(tick, viewBox), aim) > CHASE_LIMIT_PT * inkScale(viewBox);
}

/** Each axis has its own scale, because native and point sizes can differ by rounding. */
function toNative({ x, y }: Point, { w, h }: Size): Point {
  return { x: (x * w) / (window.innerWidth || 1), y: (y * h) / (window.innerHeight || 1) };
}

function isPoint({ x, y }: Point): boolean {
  return Number.isFinite(x) && Number.isFinite(y);
}
