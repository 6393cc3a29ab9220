/**
 * NAME     lettering: a line of type uncovered as if it were written
 * PURPOSE  Text that the handwriting alphabet lacks still appears from the pencil, letter by
 *          letter.
 * SCOPE    writePlan, write
 */
import { clamp, scaleOf } from "#page/lib/common/geometry.ts";
import { pathOfPoints, PEN, type Place, strokeTiming } from "../motion.ts";
import { run, type Timing } from "./run.ts";

/** The ink of one letter, in line heights. */
const LETTER_INK = 2.2;
/** The longest that a line may take. */
const TEXT_MAX_MS = 6000;
/** How high the nib rises over a letter, in line heights. */
const RISE = 0.45;

/** One letter's time at a line height in points: that of a loop as long as its ink. */
function letterMs(height: number, pace?: number): number {
  const r = Math.max(1, (LETTER_INK * height) / (2 * Math.PI));
  const loop = Array.from({ length: 25 }, (_, i) => {
    const angle = Math.PI / 2 + (2 * Math.PI * i) / 24;
    return { x: r * Math.cos(angle), y: r * Math.sin(angle) };
  });
  return strokeTiming(pathOfPoints(loop), pace).T;
}

export interface LetterExtent {
  ch: string;
  /** Along the baseline. */
  x0: number;
  x1: number;
}

export type WriteStep = { t0: number; t1: number } & (
  | { kind: "ink"; x0: number; x1: number }
  | { kind: "wait"; x: number }
);

export interface WritePlan {
  T: number;
  pace: number;
  inkMs: number;
  steps: WriteStep[];
}

export interface WritePlanOptions {
  k?: number;
  /** The line's height, native pixels. */
  h?: number;
  settle?: boolean;
}

export function writePlan(
  glyphs: readonly LetterExtent[],
  options: WritePlanOptions = {},
): WritePlan {
  const { h = 0, settle = false } = options;
  const height = h > 0 ? h / scaleOf(options.k) : 16;
  const usable = glyphs.filter(({ x0, x1 }) => Number.isFinite(x0) && Number.isFinite(x1));
  const plan = planAt(usable, letterMs(height, 1), 1, settle);
  if (plan.T <= TEXT_MAX_MS) return plan;

  // only the ink is sped up: without its pauses a line would not look written
  const ink = plan.inkMs * plan.steps.filter(({ kind }) => kind === "ink").length;
  const room = TEXT_MAX_MS - (plan.T - ink);
  const pace = room > 0 ? clamp(ink / room, 1, PEN.PACE_MAX) : PEN.PACE_MAX;
  return planAt(usable, plan.inkMs / pace, pace, settle);
}

function planAt(
  glyphs: readonly LetterExtent[],
  inkMs: number,
  pace: number,
  settle: boolean,
): WritePlan {
  const steps: WriteStep[] = [];
  let T = 0;
  let last: LetterExtent | null = null;
  let isGap = false;
  if (settle) steps.push({ kind: "wait", x: glyphs[0]?.x0 ?? 0, t0: T, t1: (T += PEN.SETTLE_MS) });
  for (const glyph of glyphs) {
    if (!glyph.ch.trim()) {
      isGap = last !== null;
      continue;
    }
    if (last) {
      const pause = isGap ? PEN.WORD_MS : PEN.GLYPH_MS;
      steps.push({ kind: "wait", x: last.x1, t0: T, t1: (T += pause) });
    }
    steps.push({ kind: "ink", x0: glyph.x0, x1: glyph.x1, t0: T, t1: (T += inkMs) });
    [last, isGap] = [glyph, false];
  }
  return { T, pace, inkMs, steps };
}

export interface WriteOptions extends Timing {
  plan: WritePlan;
  baseY: number;
  h: number;
  /** Where the line starts. */
  x0: number;
  /** Uncovers the ink up to there. */
  reveal: (x: number) => void;
  place: (x: number, y: number) => void;
}

export async function write(options: WriteOptions): Promise<Place> {
  const { plan, baseY, h, reveal, place } = options;
  const last = plan.steps.findLast((step) => step.kind === "ink");
  const end = { x: last?.x1 ?? options.x0, y: baseY };
  const finish = () => {
    reveal(end.x);
    place(end.x, end.y);
  };
  if (options.reduceMotion || !last) {
    finish();
    return end;
  }
  await run({
    ...options,
    total: plan.T,
    end: finish,
    step(ms) {
      const step = plan.steps.find(({ t1 }) => ms < t1) ?? plan.steps.at(-1);
      if (!step) return;
      if (step.kind === "wait") {
        reveal(step.x);
        place(step.x, baseY);
        return;
      }
      const share = clamp((ms - step.t0) / (step.t1 - step.t0 || 1), 0, 1);
      const x = step.x0 + (step.x1 - step.x0) * share;
      reveal(x);
      place(x, baseY - RISE * h * Math.sin(Math.PI * share));
    },
  });
  return end;
}
