/**
 * NAME     plan: when the pen is where
 * PURPOSE  Words and shapes are written at a person's pace, and a long note still ends in good
 *          time.
 * SCOPE    plan, and the numbers of its pace; native pixels and ms
 */
import type { Point } from "../../script/beats/beat.ts";
import { clamp, scaleOf } from "#page/lib/common/geometry.ts";
import {
  pathOfPoints,
  PEN,
  type Place,
  penHop,
  strokeTiming,
  type StrokeTiming,
} from "../motion.ts";

/** What one line may take, and each further one. */
export const LINE_MAX_MS = 6000;
export const EXTRA_LINE_MS = 3200;
/** Letters come quicker than drawn lines. */
export const WRITE_PACE = 1.35;
/** A long text's pauses keep at least this share, and its ink gets at most so much faster; then it takes longer. */
export const PAUSE_MIN = 0.55;
export const PACE_MAX = 2.2;

export interface PenStroke {
  pts: readonly Point[];
  line: number;
  word: number;
  /** The letter within its word. */
  g: number;
  /** The ink's width at each point. */
  widths?: readonly number[];
}
export interface PenLayout<Stroke extends PenStroke = PenStroke> {
  strokes: readonly Stroke[];
  lines: number;
  /** The ink's width where a stroke names none. */
  pen: number;
}

export interface Nib extends Place {
  /** The stroke under the nib, or the last one finished; -1 before the first. */
  i: number;
  /** How much of it is inked. */
  s: number;
  down: boolean;
}

export interface Segment {
  kind: "wait" | "hop" | "ink";
  t0: number;
  t1: number;
  /** The current line; null between lines. */
  line: number | null;
  nibAt: (ms: number) => Nib;
}

export interface Plan<Stroke extends PenStroke = PenStroke> {
  T: number;
  /** In writing order, with their lengths. */
  strokes: (Stroke & { L: number })[];
  segs: Segment[];
  pen: number;
  nibAt: (ms: number) => Nib;
}

export interface PlanOptions {
  k?: number;
  /** Moxel comes to rest before the first stroke. */
  settle?: boolean;
  pace?: number;
}

export function plan<Stroke extends PenStroke>(
  { strokes: laid, lines, pen }: PenLayout<Stroke>,
  options: PlanOptions = {},
): Plan<Stroke> {
  const k = scaleOf(options.k);
  const pace = options.pace && options.pace > 0 ? options.pace : WRITE_PACE;
  const timings = laid.map(({ pts }) => timingOf(pts, k, pace));
  const pauses = laid.map((stroke, i) => pauseBefore(stroke, laid[i - 1], k));
  const { rate, share } = allowance(
    timings.reduce((sum, { T }) => sum + T, 0),
    pauses.reduce((sum, { rest, hop }) => sum + rest + hop.T, 0),
    lines,
  );

  const strokes = laid.map((stroke, i) => ({ ...stroke, L: (timings[i]?.L ?? 0) * k }));
  const segs: Segment[] = [];
  let T = 0;
  const add = (
    kind: Segment["kind"],
    ms: number,
    line: number | null,
    nibAt: (into: number) => Nib,
  ) => {
    const t0 = T;
    if (ms > 0) segs.push({ kind, t0, t1: (T += ms), line, nibAt: (at) => nibAt(at - t0) });
  };
  strokes.forEach((stroke, i) => {
    const timing = timings[i];
    const start = placeOf(stroke.pts[0]);
    if (!timing) return;
    const before = strokes[i - 1];
    if (!before) {
      const resting: Nib = { ...start, i: -1, s: 0, down: false };
      if (options.settle) add("wait", PEN.SETTLE_MS, stroke.line, () => resting);
    } else {
      const { rest = 0, hop } = pauses[i] ?? {};
      const end = placeOf(before.pts.at(-1));
      const up = { i: i - 1, s: before.L, down: false };
      const line = before.line === stroke.line ? stroke.line : null;
      add("wait", rest * share, line, () => ({ ...end, ...up }));
      add("hop", (hop?.T ?? 0) * share, line, (into) => {
        const at = hop?.at(into / share) ?? { x: start.x / k, y: start.y / k };
        return { x: at.x * k, y: at.y * k, ...up };
      });
    }
    add("ink", timing.T / rate, stroke.line, (into) => {
      const at = timing.at(into * rate);
      return { x: at.x * k, y: at.y * k, i, s: at.s * k, down: true };
    });
  });

  const last = strokes.at(-1);
  const finished: Nib = {
    ...placeOf(last?.pts.at(-1)),
    i: strokes.length - 1,
    s: last?.L ?? 0,
    down: false,
  };
  return {
    T,
    strokes,
    segs,
    pen,
    nibAt(ms) {
      const seg = segmentAt(segs, Math.max(0, ms));
      return seg ? seg.nibAt(Math.max(0, ms)) : finished;
    },
  };
}

/** The segment that runs at a moment; none once all is written. */
export function segmentAt(segs: readonly Segment[], ms: number): Segment | undefined {
  let [low, high] = [0, segs.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((segs[middle]?.t1 ?? 0) <= ms) low = middle + 1;
    else high = middle;
  }
  return segs[low];
}

function timingOf(pts: readonly Point[], k: number, pace: number): StrokeTiming {
  return strokeTiming(pathOfPoints(pts.map(([x, y]) => [x / k, y / k])), pace);
}

/** The pen lifts within a letter, rests between letters, and thinks between words. */
function pauseBefore(stroke: PenStroke, before: PenStroke | undefined, k: number) {
  const [from, to] = [placeOf(before?.pts.at(-1)), placeOf(stroke.pts[0])];
  if (!before) return { rest: 0, hop: penHop(0, 0, 0, 0) };
  const isWord = before.word === stroke.word;
  const rest = !isWord ? PEN.WORD_MS : before.g === stroke.g ? PEN.LIFT_MS : PEN.GLYPH_MS;
  return { rest, hop: penHop(from.x / k, from.y / k, to.x / k, to.y / k) };
}

/** How much faster the ink runs, and what share of the pauses stays: the ink gives way first. */
function allowance(ink: number, pauses: number, lines: number): { rate: number; share: number } {
  const most = LINE_MAX_MS + Math.max(0, lines - 1) * EXTRA_LINE_MS;
  if (ink + pauses <= most) return { rate: 1, share: 1 };
  const room = most - pauses;
  const rate = room > 0 ? clamp(ink / room, 1, PACE_MAX) : PACE_MAX;
  const share = pauses > 0 ? clamp((most - ink / rate) / pauses, PAUSE_MIN, 1) : 1;
  return { rate, share };
}

function placeOf(point: Point | undefined): Place {
  return { x: point?.[0] ?? 0, y: point?.[1] ?? 0 };
}
