/**
 * NAME     soft-glide: Moxel's path while drawing a shape
 * PURPOSE  The body stays put while the arm can reach, and steps clear of the ink where possible.
 * SCOPE    softGlide
 */
import { MOXEL_NIB, MOXEL_WRITE_RIG } from "../../character/index.ts";
import type { Place } from "../motion.ts";
import { bodySpans, inBody } from "./outline.ts";
import { DT, glyphOf, LIFT_REACH, MARGIN, type Sample, type Stage } from "./stage.ts";
import { gauss } from "./steady-line.ts";

const { shoulder, comfort, reachMax, reachFold } = MOXEL_WRITE_RIG;
/** The part of the drawing that must stay clear of ink. */
const ABOUT = { x0: 0, x1: 125, y0: 20, y1: 145 };
const EASE_MS = 120;

/** Offsets from the current position, in glyph units, nearest first. */
const NEAR: readonly Place[] = Array.from({ length: 23 * 23 }, (_, i) => ({
  x: -30 + 4 * (i % 23),
  y: -60 + 4 * Math.floor(i / 23),
})).toSorted((a, b) => Math.hypot(a.x, a.y) - Math.hypot(b.x, b.y));

export interface GlideOptions {
  /** Whether to search farther for a place clear of ink. */
  search?: boolean;
  /** Whether to avoid ink at all. */
  clear?: boolean;
}

export function softGlide(samples: readonly Sample[], stage: Stage, options: GlideOptions): void {
  const ahead = followWithSlack(samples, stage.gs);
  const back = followWithSlack(samples.toReversed(), stage.gs).toReversed();
  const mean = (axis: "x" | "y") =>
    gauss(
      ahead.map((place, i) => (place[axis] + (back[i]?.[axis] ?? place[axis])) / 2),
      EASE_MS / DT,
    );
  const [xs, ys] = [mean("x"), mean("y")];
  const placed = samples.map((sample, i) => {
    const at = inReach(sample, { x: xs[i] ?? sample.x, y: ys[i] ?? sample.y }, stage.gs);
    return options.clear === false ? at : steppedClear(sample, at, stage, options.search !== false);
  });
  // a step clear of the ink can be half the body's width within one frame, so smooth it
  const soft = (axis: "x" | "y") =>
    gauss(
      placed.map((place) => place[axis]),
      EASE_MS / DT,
    );
  const [softX, softY] = [soft("x"), soft("y")];
  samples.forEach((sample, i) => {
    const at = { x: softX[i] ?? sample.x, y: softY[i] ?? sample.y };
    const { x, y } = inReach(sample, at, stage.gs);
    [sample.x, sample.y] = [x, y];
  });
}

/** Follows the comfortable position only once it leaves an ellipse around the body. */
function followWithSlack(samples: readonly Sample[], gs: number): Place[] {
  const [rx, ry] = [comfort.x * gs, comfort.y * gs];
  let at: Place | null = null;
  return samples.map(({ x, y }) => {
    if (!at) return (at = { x, y });
    const r = Math.hypot((x - at.x) / rx, (y - at.y) / ry);
    if (r > 1) at = { x: at.x + (x - at.x) * (1 - 1 / r), y: at.y + (y - at.y) * (1 - 1 / r) };
    return at;
  });
}

function inReach({ nib }: Sample, pivot: Place, gs: number): Place {
  const { x, y } = glyphOf(nib, pivot, gs);
  const [dx, dy] = [x - shoulder.x, y - shoulder.y];
  const D = Math.hypot(dx, dy);
  const bound = Math.min(reachMax - 1 + (nib.down ? 0 : LIFT_REACH), Math.max(reachFold + 1, D));
  const excess = D > 0 ? (D - bound) / D : 0;
  return { x: pivot.x + dx * excess * gs, y: pivot.y + dy * excess * gs };
}

interface Scan {
  hits: number;
  /** How far right, and up, the body would have to move to clear all of it. */
  right: number;
  up: number;
}

/** "first" stops at the first hit, and only "steps" measures how far the body would have to move. */
type Wanted = "steps" | "count" | "first";

function scan(sample: Sample, pivot: Place, { gs, ink }: Stage, wanted: Wanted): Scan {
  const found: Scan = { hits: 0, right: 0, up: 0 };
  if (sample.line === null) return found;
  const edge = (x: number) => pivot.x + (x - MOXEL_NIB.x) * gs;
  for (const points of ink.between(sample.line, edge(ABOUT.x0), edge(ABOUT.x1))) {
    for (const point of points) {
      if (point.t > sample.ms) break;
      const { x, y } = glyphOf(point, pivot, gs);
      if (x < ABOUT.x0 || x > ABOUT.x1 || y < ABOUT.y0 || y > ABOUT.y1) continue;
      const pad = point.w / 2 / gs + MARGIN;
      if (!inBody(x, y, pad)) continue;
      found.hits++;
      if (wanted === "first") return found;
      if (wanted === "count") continue;
      const across = bodySpans(y, pad).find(([from, to]) => x >= from && x <= to);
      const down = bodySpans(x, pad, true).find(([from, to]) => y >= from && y <= to);
      if (across) found.right = Math.max(found.right, x - across[0] + 0.5);
      if (down) found.up = Math.max(found.up, down[1] - y + 0.5);
    }
  }
  return found;
}

function steppedClear(sample: Sample, from: Place, stage: Stage, mayLook: boolean): Place {
  const { gs } = stage;
  let at = from;
  for (let attempt = 0; attempt < 3; attempt++) {
    const here = at;
    const { hits, right, up } = scan(sample, here, stage, "steps");
    if (hits === 0) return here;
    const steps = [
      { x: right, y: 0 },
      { x: 0, y: -up },
      { x: 0.6 * right, y: -0.6 * up },
    ].map((step) => {
      const to = inReach(sample, { x: here.x + step.x * gs, y: here.y + step.y * gs }, gs);
      const left = scan(sample, to, stage, "count").hits;
      return { to, left, score: left * 1000 + Math.hypot(to.x - here.x, to.y - here.y) };
    });
    const best = steps.reduce((least, step) => (step.score < least.score ? step : least));
    at = best.to;
    if (best.left === 0) return at;
    const free = mayLook ? clearNear(sample, here, stage) : null;
    if (free) return free;
  }
  return at;
}

function clearNear(sample: Sample, from: Place, stage: Stage): Place | null {
  const { gs } = stage;
  for (const { x, y } of NEAR) {
    const to = { x: from.x + x * gs, y: from.y + y * gs };
    const reached = inReach(sample, to, gs);
    const isReached = Math.hypot(reached.x - to.x, reached.y - to.y) < 1e-6;
    if (isReached && scan(sample, to, stage, "first").hits === 0) return to;
  }
  return null;
}
