/**
 * NAME     laid-ink: what is on the page at a moment, and where
 * PURPOSE  A spatial index, so that Moxel avoids the ink without testing all of it on every frame.
 * SCOPE    laidInk
 */
import type { Plan } from "./plan.ts";

export interface InkPoint {
  x: number;
  y: number;
  /** The ink's width. */
  w: number;
  /** When the nib lays it. */
  t: number;
}

export interface LaidInk {
  /** A line's ink in laying order. */
  of: (line: number) => readonly InkPoint[];
  /** What of it lies between two places across, as lists in laying order. */
  between: (line: number, x0: number, x1: number) => Iterable<readonly InkPoint[]>;
}

/** The width of the columns that a line's ink is filed in, native pixels. */
const BUCKET = 16;

export function laidInk({ strokes, segs, pen }: Plan): LaidInk {
  const lines = new Map<number, { all: InkPoint[]; columns: Map<number, InkPoint[]> }>();
  const inks = segs.filter(({ kind }) => kind === "ink");
  for (const seg of inks) {
    const stroke = strokes[seg.nibAt(seg.t0).i];
    if (!stroke) continue;
    const line = lines.get(stroke.line) ?? { all: [], columns: new Map<number, InkPoint[]>() };
    lines.set(stroke.line, line);
    let [length, t] = [0, seg.t0];
    stroke.pts.forEach(([x, y], i) => {
      const before = stroke.pts[i - 1];
      if (before) length += Math.hypot(x - before[0], y - before[1]);
      while (t < seg.t1 && seg.nibAt(t).s < length) t += 4;
      const point = { x, y, w: stroke.widths?.[i] ?? pen, t: Math.min(t, seg.t1) };
      line.all.push(point);
      const at = Math.floor(x / BUCKET);
      const there = line.columns.get(at);
      if (there) there.push(point);
      else line.columns.set(at, [point]);
    });
  }
  return {
    of: (line) => lines.get(line)?.all ?? [],
    *between(line, x0, x1) {
      const columns = lines.get(line)?.columns;
      const last = Math.floor(x1 / BUCKET);
      for (let at = Math.floor(x0 / BUCKET); columns && at <= last; at++) {
        const points = columns.get(at);
        if (points) yield points;
      }
    },
  };
}
