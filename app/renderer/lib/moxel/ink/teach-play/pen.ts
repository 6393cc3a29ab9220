/**
 * NAME     pen: strokes drawn under the nib
 * PURPOSE  A shape comes out of Moxel's pencil at the speed of a hand, one stroke after another.
 * SCOPE    penPlan, trace; PEN_W_PT is the size of the spot that a flight to a stroke aims at
 */
import { clamp, scaleOf } from "#page/lib/common/geometry.ts";
import {
  PEN,
  type PathLike,
  type PenHop,
  penHop,
  type Place,
  type StrokeTiming,
  strokeTiming,
} from "../motion.ts";
import { run, type Timing } from "./run.ts";

export const PEN_W_PT = 12;

/** A path that the page has drawn with a length of 1 and hidden. */
export interface PenStroke {
  el: PathLike & { style: { strokeDasharray: string; visibility: string } };
}

export type PenSegment<Stroke = PenStroke> = { t0: number; t1: number } & (
  | { kind: "wait" }
  | { kind: "hop"; plan: PenHop }
  /** Without a plan when the path could not be measured: it shows at once. */
  | { kind: "ink"; stroke: Stroke; plan: StrokeTiming | null }
);

export interface PenPlan<Stroke = PenStroke> {
  /** The whole of it, ms. */
  T: number;
  segs: PenSegment<Stroke>[];
  /** Where the nib finishes. */
  end: Place | null;
}

export interface PenOptions {
  k?: number;
  pace?: number;
  /** Moxel comes to rest before the first stroke. */
  settle?: boolean;
}

export function penPlan<Stroke extends { el: PathLike }>(
  strokes: readonly Stroke[],
  options: PenOptions = {},
): PenPlan<Stroke> {
  const k = scaleOf(options.k);
  const segs: PenSegment<Stroke>[] = [];
  let T = 0;
  let end: Place | null = null;
  const wait = (ms: number) => segs.push({ kind: "wait", t0: T, t1: (T += ms) });
  if (options.settle) wait(PEN.SETTLE_MS);
  strokes.forEach((stroke, i) => {
    const timed = timingOf(stroke.el, k, options.pace);
    if (i > 0) {
      wait(PEN.LIFT_MS);
      if (end && timed) {
        const plan = penHop(end.x / k, end.y / k, timed.start.x / k, timed.start.y / k);
        if (plan.T > 0) segs.push({ kind: "hop", plan, t0: T, t1: (T += plan.T) });
      }
    }
    const plan = timed?.plan ?? null;
    segs.push({ kind: "ink", stroke, plan, t0: T, t1: (T += plan?.T ?? 0) });
    end = timed?.end ?? end;
  });
  return { T, segs, end };
}

function timingOf(el: PathLike, k: number, pace: number | undefined) {
  try {
    const length = el.getTotalLength();
    const inPoints: PathLike = {
      getTotalLength: () => length / k,
      getPointAtLength(at) {
        const { x, y } = el.getPointAtLength(at * k);
        return { x: x / k, y: y / k };
      },
    };
    const plan = strokeTiming(inPoints, pace);
    return { plan, start: el.getPointAtLength(0), end: el.getPointAtLength(length) };
  } catch {
    return null;
  }
}

export interface TraceOptions extends PenOptions, Timing {
  place: (x: number, y: number) => void;
  /** Called when a stroke is complete. */
  done?: (stroke: PenStroke) => void;
}

/** Draws hidden strokes under the nib. Returns where it finished. */
export async function trace(
  strokes: readonly PenStroke[],
  options: TraceOptions,
): Promise<Place | null> {
  const { place, done } = options;
  const k = scaleOf(options.k);
  const plan = penPlan(strokes, options);
  const finished = new Set<PenStroke>();
  const finish = (stroke: PenStroke) => {
    if (finished.has(stroke)) return;
    finished.add(stroke);
    showTo(stroke, 1);
    try {
      done?.(stroke);
    } catch {
      // the next stroke is still drawn
    }
  };
  const finishAll = () => {
    for (const seg of plan.segs) if (seg.kind === "ink") finish(seg.stroke);
    if (plan.end) place(plan.end.x, plan.end.y);
  };
  if (options.reduceMotion || strokes.length === 0) {
    finishAll();
    return plan.end;
  }
  await run({
    ...options,
    total: plan.T,
    end: finishAll,
    step(ms) {
      for (const seg of plan.segs) if (seg.kind === "ink" && seg.t1 <= ms) finish(seg.stroke);
      const seg = plan.segs.find(({ t1 }) => ms < t1);
      if (!seg || seg.kind === "wait" || !seg.plan) return;
      const at = seg.plan.at(ms - seg.t0);
      if (seg.kind === "ink" && "s" in at) showTo(seg.stroke, at.s / (seg.plan.L || 1));
      place(at.x * k, at.y * k);
    },
  });
  return plan.end;
}

function showTo({ el }: PenStroke, share: number): void {
  const drawn = clamp(share, 0, 1);
  el.style.strokeDasharray = drawn < 1 ? `${drawn} ${1 - drawn}` : "1 0";
  if (drawn > 0) el.style.visibility = "visible";
}
