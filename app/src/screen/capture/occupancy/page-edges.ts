/**
 * NAME     page-edges: merges the edge passes into the lists sent to the overlay
 * PURPOSE  An edge found in both luminance and colour is reported once, and a list's row lines are
 *          detected.
 * SCOPE    EDGE_PASSES; pageEdgesSteps, which yields so that a caller can pause between steps; pageEdges, all at once
 */
import type { PageMap } from "#bridge/types/overlay.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import type { EdgeOptions } from "./edge-scan.ts";

/**
 * Horizontal and vertical luminance steps, the same for colour, and candidates for a list's row
 * lines.
 */
export const EDGE_PASSES: readonly EdgeOptions[] = [
  {},
  { across: true },
  { chroma: true },
  { across: true, chroma: true },
  { thin: true },
];

export type PageEdges = Pick<Record<keyof PageMap, Box[]>, "edges" | "vedges" | "cedges">;

/** A luminance edge within this many rows of a colour edge counts as the same edge. */
const SURFACE_TINT_NEAR = 3;
/** Points between two rows of one list, at most. */
const LIST_PITCH_PT = 90;
/** Rows within which two edges are one line. */
const LIST_DEPTH_ROWS = 3;
const LIST_OVERLAP = 0.8;
const LIST_WIDTH = 0.8;
const LIST_LINES_MIN = 3;
const JOIN_STEP = 64;

/**
 * `read`: the passes' edges in frame pixels. `scale`: native pixels per frame pixel. `ptPerPx`:
 * points per frame pixel.
 */
export function* pageEdgesSteps(
  read: readonly Box[][],
  scale: number,
  ptPerPx: number,
): Generator<void, PageEdges> {
  const [lights = [], downs = [], tints = [], downTints = [], rows = []] = read;
  const alone = yield* tintsAlone(tints, lights);
  const list = yield* listRows(rows, ptPerPx);
  const edges = nativeBoxes(lights, scale);
  yield;
  const vedges = nativeBoxes([...downs, ...downTints], scale);
  yield;
  return { edges, vedges, cedges: nativeBoxes([...alone, ...list], scale) };
}

export function pageEdges(read: readonly Box[][], scale: number, ptPerPx: number): PageEdges {
  const steps = pageEdgesSteps(read, scale, ptPerPx);
  for (;;) {
    const step = steps.next();
    if (step.done) return step.value;
  }
}

export function nativeBoxes(boxes: readonly Box[], scale: number): Box[] {
  return boxes.map(({ x, y, w, h }) => ({
    x: x * scale,
    y: y * scale,
    w: w * scale,
    h: h * scale,
  }));
}

/** Returns the colour edges that no luminance edge overlaps for half their length. */
function* tintsAlone(tints: readonly Box[], lights: readonly Box[]): Generator<void, Box[]> {
  const sorted = [...lights].sort((a, b) => a.y - b.y);
  const alone: Box[] = [];
  for (const [i, tint] of tints.entries()) {
    if (i % JOIN_STEP === JOIN_STEP - 1) yield;
    const along: [number, number][] = [];
    for (let at = firstFrom(sorted, tint.y - SURFACE_TINT_NEAR); at < sorted.length; at++) {
      const light = sorted[at];
      if (!light || light.y > tint.y + SURFACE_TINT_NEAR) break;
      const from = Math.max(light.x, tint.x);
      const to = Math.min(light.x + light.w, tint.x + tint.w);
      if (to > from) along.push([from, to]);
    }
    if (covered(along) < tint.w / 2) alone.push(tint);
  }
  return alone;
}

/** The length that spans cover together. */
function covered(spans: [number, number][]): number {
  let length = 0;
  let reached = -Infinity;
  for (const [from, to] of spans.sort((a, b) => a[0] - b[0])) {
    length += Math.max(0, to - Math.max(from, reached));
    reached = Math.max(reached, to);
  }
  return length;
}

interface Line extends Box {
  members: Box[];
}

/**
 * Returns the lines that have enough neighbours of similar width and position to be a list's rows.
 */
function* listRows(rows: readonly Box[], ptPerPx: number): Generator<void, Box[]> {
  const pitch = LIST_PITCH_PT / (ptPerPx > 0 && Number.isFinite(ptPerPx) ? ptPerPx : 1);
  const lines: Line[] = [];
  const sorted = [...rows].sort((a, b) => a.y - b.y || a.x - b.x);
  for (const [i, edge] of sorted.entries()) {
    if (i % JOIN_STEP === JOIN_STEP - 1) yield;
    const near = lines.slice(firstFrom(lines, edge.y - LIST_DEPTH_ROWS));
    const line = near.find((one) => overlap(one, edge) >= LIST_OVERLAP);
    if (line) {
      const right = Math.max(line.x + line.w, edge.x + edge.w);
      line.x = Math.min(line.x, edge.x);
      line.w = right - line.x;
      line.members.push(edge);
    } else lines.push({ ...edge, members: [edge] });
  }

  const kept = new Set<Box>();
  for (const [i, line] of lines.entries()) {
    if (i % JOIN_STEP === JOIN_STEP - 1) yield;
    const run = [line, ...alikeFrom(lines, i, -1, pitch), ...alikeFrom(lines, i, 1, pitch)];
    if (run.length >= LIST_LINES_MIN)
      for (const { members } of run) for (const edge of members) kept.add(edge);
  }
  return rows.filter((edge) => kept.has(edge));
}

function alikeFrom(lines: readonly Line[], start: number, step: 1 | -1, pitch: number): Line[] {
  const first = lines[start];
  const alike: Line[] = [];
  let last = first;
  for (let at = start + step; first && last; at += step) {
    const line = lines[at];
    if (!line || Math.abs(line.y - last.y) > pitch) break;
    const [narrow, wide] = [Math.min(line.w, first.w), Math.max(line.w, first.w)];
    if (overlap(line, first) < LIST_OVERLAP || narrow < LIST_WIDTH * wide) continue;
    alike.push(line);
    last = line;
  }
  return alike;
}

/** The common length, as a share of the shorter. */
function overlap(a: Box, b: Box): number {
  const common = Math.min(a.x + a.w, b.x + b.w) - Math.max(a.x, b.x);
  return common / Math.min(a.w, b.w);
}

/** Returns the index of the first box at or below that row. */
function firstFrom(sorted: readonly Box[], y: number): number {
  let [low, high] = [0, sorted.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((sorted[middle]?.y ?? 0) < y) low = middle + 1;
    else high = middle;
  }
  return low;
}
