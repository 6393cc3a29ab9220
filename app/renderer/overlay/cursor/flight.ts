/**
 * NAME     flight: moves a cursor node along an upward arc
 * PURPOSE  A trip takes its planned time at any frame rate, and starts and ends at rest.
 * SCOPE    runFlight, flightParams; native pixels
 */
import { clamp, distanceBetween, type Point, scaleOf } from "#page/lib/common/geometry.ts";
import { type Ending, run } from "#page/lib/moxel/ink/teach-play/index.ts";
import { arcPointAt } from "../geometry/flight-arc.ts";
import { sceneTiming } from "../scene/timing.ts";
import { placeCursor } from "./node.ts";

const SPEED_PT_PER_S = 800;
const MAX_RISE_PT = 80;

export interface FlightOptions {
  startX: number;
  startY: number;
  endX: number;
  endY: number;
  cursorNode: SVGGElement;
  /** Null for a flight that outlives scenes. */
  sceneId: number | null;
  /** Native pixels per point. */
  dpr: number;
  /** Replaces the planned duration when positive. */
  durationMs?: number | undefined;
  /** Checked before every frame. */
  cancelIf?: (() => boolean) | undefined;
  now?: () => number;
}

/** The rise is measured in points, so that a flight looks the same on every display. */
export function flightParams(
  start: Point,
  end: Point,
  inkScale: number,
): { durationSeconds: number; arcHeightPx: number } {
  const k = scaleOf(inkScale);
  const points = distanceBetween(start, end) / k;
  return {
    durationSeconds: clamp(points / SPEED_PT_PER_S, 0.6, 1.4),
    arcHeightPx: Math.min(points / 5, MAX_RISE_PT) * k,
  };
}

/** A flight that is cancelled, or whose scene is gone, leaves the node where its last frame put it. */
export function runFlight(options: FlightOptions): Promise<Ending> {
  const { startX, startY, endX, endY, cursorNode, durationMs = 0, cancelIf, now } = options;
  const plan = flightParams({ x: startX, y: startY }, { x: endX, y: endY }, options.dpr);
  const isFixed = Number.isFinite(durationMs) && durationMs > 0;
  const total = isFixed ? durationMs : plan.durationSeconds * 1000;
  const timing = sceneTiming(options.sceneId);
  return run({
    ...timing,
    ...(now && { now }),
    ...(cancelIf && { cancelIf }),
    total: timing.reduceMotion ? 0 : total,
    step(ms) {
      const p = ms / total;
      const { x, y } = arcPointAt(
        startX,
        startY,
        endX,
        endY,
        plan.arcHeightPx,
        p * p * (3 - 2 * p),
      );
      placeCursor(cursorNode, x, y);
    },
    end: () => placeCursor(cursorNode, endX, endY),
  });
}
