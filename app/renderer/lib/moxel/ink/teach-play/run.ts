/**
 * NAME     run: a timed move on the caller's frames
 * PURPOSE  Everything that moves in a scene ends with it, at once under reduced motion, and never
 *          on a fixed frame count.
 * SCOPE    run, fly, wait
 * NOTES    The caller may supply frames and a clock; the page's own are the default.
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { scaleOf } from "#page/lib/common/geometry.ts";
import { EYE_LEAD_MS, flight, type Place } from "../motion.ts";
import { type CursorLife, LOOK } from "./cursor-life.ts";

export interface Timing {
  /** Asks for the next display frame. */
  frame?: (next: () => void) => void;
  /** A clock in ms. */
  now?: () => number;
  /** Whether the scene is still the one on the screen. */
  alive?: () => boolean;
  reduceMotion?: boolean;
}

/** "gone": the scene was cleared, and nothing of it is drawn any more. */
export type Ending = "done" | "cancelled" | "gone";

export interface RunOptions extends Timing {
  total: number;
  /** At every frame, with the ms since the start. */
  step: (ms: number) => void;
  /** Once, when the time is up. */
  end?: () => void;
  cancelIf?: () => boolean;
}

export function run(options: RunOptions): Promise<Ending> {
  const { frame = nextFrame, now = pageClock, alive, cancelIf } = options;
  const total = Number.isFinite(options.total) && options.total > 0 ? options.total : 0;
  const start = now();
  return new Promise((ended) => {
    const tick = () => {
      if (alive && !alive()) return ended("gone");
      if (cancelIf?.()) return ended("cancelled");
      const ms = now() - start;
      if (ms >= total) {
        attempt(() => options.end?.());
        return ended("done");
      }
      attempt(() => options.step(ms)); // the next frame tries again
      frame(tick);
    };
    tick();
  });
}

function nextFrame(next: () => void): void {
  requestAnimationFrame(next);
}
function pageClock(): number {
  return performance.now();
}

/** Resolves when the time is up, or sooner if the scene is cleared. */
export function wait(ms: number, timing: Timing = {}): Promise<Ending> {
  return run({ ...timing, total: timing.reduceMotion ? 0 : ms, step: () => {} });
}

export interface FlyOptions extends Timing {
  from?: Place | null;
  to: Place | null;
  /** Native pixels per point. */
  k?: number;
  /** The target's size, in points. */
  W?: number;
  place: (x: number, y: number) => void;
  life?: Pick<CursorLife, "look" | "gesture"> | null;
  cancelIf?: () => boolean;
}

/** The default target size, in points. */
const FLIGHT_W_PT = 30;
/** The eyes stay on the target this long after landing. */
const LINGER_MS = 200;

/** The eyes move first, then Moxel follows along an arc and dips slightly on landing. */
export async function fly(options: FlyOptions): Promise<Ending> {
  const { from, to, place, life, W = 0 } = options;
  if (!isPlace(to)) return "done";
  const land = () => place(to.x, to.y);
  if (!isPlace(from) || options.reduceMotion) {
    land();
    return "done";
  }
  const k = scaleOf(options.k);
  const size = W > 0 ? W : FLIGHT_W_PT;
  const way = flight(from.x / k, from.y / k, to.x / k, to.y / k, size);
  if (way.D < 1) {
    land();
    return "done";
  }
  life?.look(way.ux * LOOK.x, way.uy * LOOK.y, EYE_LEAD_MS + way.T + LINGER_MS);
  return run({
    ...options,
    total: EYE_LEAD_MS + way.T,
    step(ms) {
      const at = way.at(Math.max(0, ms - EYE_LEAD_MS));
      place(at.x * k, at.y * k);
    },
    end() {
      land();
      life?.gesture("land");
    },
  });
}

function isPlace(place: Place | null | undefined): place is Place {
  return !!place && Number.isFinite(place.x) && Number.isFinite(place.y);
}
