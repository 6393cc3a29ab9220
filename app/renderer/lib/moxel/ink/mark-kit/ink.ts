/**
 * NAME     ink: a mark of the kit as strokes and fills
 * PURPOSE  What the overlay paints is what the sheets show and the tests measure.
 * SCOPE    markInk; pure, native pixels
 */
import type { Point } from "../../script/beats/beat.ts";
import { type Box, boxOf } from "#page/lib/common/geometry.ts";
import { pointsToPath } from "../hand-drawn.ts";
import { arrowInk } from "./build.ts";
import { handMarkRuns, runPath } from "./hand-runs.ts";
import type { MarkBeat } from "./mark.ts";

export interface InkLook {
  /** The same seed always draws the same line. */
  seed: number;
  /** Native pixels per point. */
  k: number;
  color: string;
  /** Whether the page is light along these lines: a faint edge beneath them then keeps a light colour readable. */
  isLight: (runs: readonly Point[][]) => boolean;
  viewBox: { w: number; h: number };
}

export type InkPart =
  | { is: "line"; d: string; width: number; color: string; opacity?: number; className: string }
  | { is: "fill"; d: string; color: string; opacity?: number; className: string }
  /** On a disc of the mark's colour. */
  | { is: "number"; at: Point; size: number; text: string };

export interface MarkInk {
  parts: InkPart[];
  /** Where its lines run, for what keeps off them. */
  runs: Point[][];
}

const EDGE = "#262624";
const MARKER_ALPHA = { light: 0.32, dark: 0.3 };
/** How much of the screen shows through around what a snip leaves lit. */
const SNIP_ALPHA = 0.46;

export function markInk(mark: MarkBeat, look: InkLook): MarkInk {
  if (mark.parts) {
    const inks = mark.parts.map((part, i) => markInk(part, { ...look, seed: 7 * look.seed + i }));
    return { parts: inks.flatMap(({ parts }) => parts), runs: inks.flatMap(({ runs }) => runs) };
  }
  if (mark.shape === "dot") return dot(mark, look);
  if (mark.shape === "spot") return spot(mark, look);
  if (mark.style === "marker") return marker(mark, look);
  const { k, color } = look;
  const runs = mark.shape === "arrow" ? arrowInk(mark.coords, k) : handMarkRuns(mark, look.seed, k);
  const isOnLight = look.isLight(runs);
  const width = (isOnLight ? 2.6 : 2.2) * k;
  const lines = runs.map((run, i) => ({
    d: runPath(mark, run),
    head: mark.shape === "arrow" && i > 0 ? " moxel-mark-head" : "",
  }));
  const edges = lines
    .filter(({ head }) => isOnLight && !head)
    .map(({ d }): InkPart => ({
      is: "line",
      d,
      width: 4 * k,
      color: EDGE,
      opacity: 0.28,
      className: "moxel-mark-edge",
    }));
  const strokes = lines.map(({ d, head }): InkPart => ({
    is: "line",
    d,
    width,
    color,
    className: `moxel-mark-line${head}`,
  }));
  return { parts: [...edges, ...strokes], runs };
}

/** A pin on a tiny thing, or the badge with a step's number. */
function dot({ coords: [at], r = 0, halo = 0, number }: MarkBeat, look: InkLook): MarkInk {
  if (!at || !(r > 0)) return { parts: [], runs: [] };
  const { color, k } = look;
  const runs = [around(at, halo > 0 ? halo : r)];
  const disc = (radius: number, fill: string, opacity?: number): InkPart => ({
    is: "fill",
    d: circle(at, radius),
    color: fill,
    ...(opacity === undefined ? {} : { opacity }),
    className: "moxel-mark-dot",
  });
  const parts: InkPart[] = [];
  if (halo > 0) parts.push(disc(halo, color, 0.3));
  if (look.isLight(runs)) parts.push(disc(r + 0.8 * k, EDGE, 0.28));
  parts.push(disc(r, color));
  if (number !== undefined) {
    parts.push({ is: "number", at, size: 1.35 * r, text: String(number) });
  }
  return { parts, runs };
}

function around([x, y]: Point, r: number): Point[] {
  return Array.from({ length: 25 }, (_, i) => {
    const angle = (i * Math.PI) / 12;
    return [x + r * Math.cos(angle), y + r * Math.sin(angle)];
  });
}

function circle([x, y]: Point, r: number): string {
  return `M ${x - r} ${y} A ${r} ${r} 0 1 0 ${x + r} ${y} A ${r} ${r} 0 1 0 ${x - r} ${y} Z`;
}

/** The screen dimmed around one area. */
function spot({ coords, rx = 0 }: MarkBeat, { viewBox }: InkLook): MarkInk {
  const area = boxOf(coords);
  if (!area) return { parts: [], runs: [] };
  const d = `M 0 0 H ${viewBox.w} V ${viewBox.h} H 0 Z ${hole(area, rx)}`;
  return {
    parts: [{ is: "fill", d, color: EDGE, opacity: SNIP_ALPHA, className: "moxel-mark-snip-dim" }],
    runs: [],
  };
}

/** Wound against the frame around it, so that it stays open. */
function hole({ x, y, w, h }: Box, r: number): string {
  const [right, bottom] = [x + w, y + h];
  const arc = (toX: number, toY: number) => `A ${r} ${r} 0 0 0 ${toX} ${toY}`;
  return (
    `M ${x} ${y + r} V ${bottom - r} ${arc(x + r, bottom)} H ${right - r} ${arc(right, bottom - r)} ` +
    `V ${y + r} ${arc(right - r, y)} H ${x + r} ${arc(x, y + r)} Z`
  );
}

/** Three passes of a broad nib, laid side by side as a hand does it. */
function marker({ coords, width = 0 }: MarkBeat, { k, color, isLight }: InkLook): MarkInk {
  const box = boxOf(coords);
  if (!box || !(width > 0)) return { parts: [], runs: [] };
  const nib = 0.46 * width;
  const inset = Math.min(nib / 2 - 3 * k, box.w / 2);
  const middle = box.y + box.h / 2;
  const passes = [-1, 0, 1].map((pass): Point[] => {
    const y = middle + (pass * (width - nib)) / 2;
    return [
      [box.x + inset, y],
      [box.x + box.w - inset, y],
    ];
  });
  return {
    parts: [
      {
        is: "line",
        d: passes.map((pass) => pointsToPath(pass)).join(" "),
        width: nib,
        color,
        opacity: isLight(passes) ? MARKER_ALPHA.light : MARKER_ALPHA.dark,
        className: "moxel-mark-marker",
      },
    ],
    runs: passes,
  };
}
