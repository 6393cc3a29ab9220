/**
 * NAME     body: where Moxel stands while writing, and how the arm reaches the ink
 * PURPOSE  The body stays beside the words, never on them, and glides instead of hopping after the
 *          pen.
 * SCOPE    body
 * NOTES    Moxel's position is the pivot of the cursor drawing: the tip of the drawing pencil.
 */
import { clamp } from "#page/lib/common/geometry.ts";
import { MOXEL_NIB, MOXEL_WRITE_RIG } from "../../character/index.ts";
import type { Place } from "../motion.ts";
import { glyphScale } from "../teach-style.ts";
import { type ArmPose, pose as poseFor, tipOf, turn } from "./arm.ts";
import { type InkPoint, laidInk } from "./laid-ink.ts";
import { BODY_EXT, inBody } from "./outline.ts";
import { type Nib, type Plan, segmentAt } from "./plan.ts";
import { type GlideOptions, softGlide } from "./soft-glide.ts";
import { DT, glyphOf, type Sample, type Stage } from "./stage.ts";
import { steadyLine } from "./steady-line.ts";

/** The nib's resting position within the drawing: to the left, clear of the head. */
const EASE = { x: 6, y: 108 };

/** The share of the way between two lines in which the body changes height. */
const DROP_SHARE = 0.3;

export interface Box4 {
  x0: number;
  y0: number;
  x1: number;
  y1: number;
}

export interface Body {
  at: (ms: number) => Place;
  pose: (ms: number) => ArmPose & { tip: Place; nib: Nib };
  /** The whole area that Moxel covers while writing. */
  span: () => Box4;
  /** The current line's ink, drawn by that time, that lies under the body. */
  hits: (ms: number, pad?: number) => InkPoint[];
  /** Moxel's whole body about the pivot. */
  box: Box4;
  /** True when Moxel must reach back over the ink, so that the words are painted above the body. */
  covers: boolean;
}

export interface BodyOptions extends GlideOptions {
  k?: number;
  /** For a shape: glide softly along. */
  soft?: boolean;
}

export function body(plan: Plan, options: BodyOptions = {}): Body {
  const gs = glyphScale(options.k);
  const ink = laidInk(plan);
  const stage: Stage = { gs, ink };
  const off = { x: (EASE.x - MOXEL_NIB.x) * gs, y: (EASE.y - MOXEL_NIB.y) * gs };
  const samples: Sample[] = Array.from({ length: Math.ceil(plan.T / DT) + 1 }, (_, i) => {
    const ms = Math.min(plan.T, i * DT);
    const nib = plan.nibAt(ms);
    const seg = segmentAt(plan.segs, ms) ?? plan.segs.at(-1);
    return { ms, nib, line: seg?.line ?? null, x: nib.x - off.x, y: nib.y - off.y };
  });

  const bad = new Set<Sample>();
  if (options.soft) softGlide(samples, stage, options);
  else {
    for (const line of new Set(plan.strokes.map((stroke) => stroke.line))) {
      const own = samples.filter((sample) => sample.line === line);
      for (const sample of steadyLine(own, line, stage)) bad.add(sample);
    }
    travelBetween(samples);
  }
  const poses = samplePoses(samples, gs);

  const between = (ms: number) => {
    const place = clamp(ms, 0, plan.T) / DT;
    const i = Math.min(samples.length - 1, Math.floor(place));
    const [a, b] = [samples[i], samples[i + 1] ?? samples[i]];
    const share = a && b && b.ms > a.ms ? clamp((ms - a.ms) / (b.ms - a.ms), 0, 1) : 0;
    return { i, share, a, b };
  };

  function at(ms: number): Place {
    const { a, b, share } = between(ms);
    if (!a || !b) return { x: 0, y: 0 };
    const here = { x: a.x + (b.x - a.x) * share, y: a.y + (b.y - a.y) * share };
    const nib = plan.nibAt(ms);
    return nib.down ? inReachOf(nib, here, { gs, isLevel: !options.soft }) : here;
  }

  function hits(ms: number, pad = 0): InkPoint[] {
    const { a } = between(ms);
    const place = at(ms);
    if (a?.line === null || a?.line === undefined) return [];
    const reach = pad * gs + plan.pen;
    const [x0, x1] = [place.x + box.x0 - reach, place.x + box.x1 + reach];
    const found: InkPoint[] = [];
    for (const points of ink.between(a.line, x0, x1)) {
      for (const point of points) {
        if (point.t > ms) break;
        const { x, y } = glyphOf(point, place, gs);
        if (inBody(x, y, pad + point.w / 2 / gs)) found.push(point);
      }
    }
    return found;
  }

  const box = {
    x0: (BODY_EXT.x0 - MOXEL_NIB.x) * gs,
    y0: (BODY_EXT.y0 - MOXEL_NIB.y) * gs,
    x1: (BODY_EXT.x1 - MOXEL_NIB.x) * gs,
    y1: (BODY_EXT.y1 - MOXEL_NIB.y) * gs,
  };
  let span: Box4 | null = null;
  return {
    at,
    hits,
    box,
    covers: [...bad].some(({ ms }) => hits(ms).length > 0),
    pose(ms) {
      const nib = plan.nibAt(ms);
      const place = at(ms);
      const target = glyphOf(nib, place, gs);
      const { i, share } = between(ms);
      const [a, b] = [poses[i], poses[i + 1] ?? poses[i]];
      const mixed = (part: "arm" | "hand") =>
        (a?.[part] ?? 0) + ((b?.[part] ?? 0) - (a?.[part] ?? 0)) * share;
      const near = { arm: mixed("arm"), hand: mixed("hand") };
      const solved = poseFor(target.x, target.y, near);
      const arm = near.arm + turn(solved.arm - near.arm);
      const hand = near.hand + turn(solved.hand - near.hand);
      const tip = tipOf(arm, hand);
      return {
        arm,
        hand,
        pulled: solved.pulled,
        nib,
        tip: { x: place.x + (tip.x - MOXEL_NIB.x) * gs, y: place.y + (tip.y - MOXEL_NIB.y) * gs },
      };
    },
    span() {
      span ??= samples.reduce<Box4>(
        (all, { ms }) => {
          const { x, y } = at(ms);
          return {
            x0: Math.min(all.x0, x + box.x0),
            y0: Math.min(all.y0, y + box.y0),
            x1: Math.max(all.x1, x + box.x1),
            y1: Math.max(all.y1, y + box.y1),
          };
        },
        { x0: Infinity, y0: Infinity, x1: -Infinity, y1: -Infinity },
      );
      return span;
    },
  };
}

/**
 * Eases the path from the end of one line to the start of the next. Moxel drops to the new line
 * first, and so passes below the words just written.
 */
function travelBetween(samples: readonly Sample[]): void {
  let from = 0;
  for (let i = 1; i < samples.length; i++) {
    if (samples[i]?.line === null) continue;
    const [start, end] = [samples[from], samples[i]];
    for (let j = from + 1; j < i && start && end; j++) {
      const sample = samples[j];
      const t = (j - from) / (i - from);
      if (!sample) continue;
      sample.x = start.x + (end.x - start.x) * eased((t - DROP_SHARE / 2) / (1 - DROP_SHARE / 2));
      sample.y = start.y + (end.y - start.y) * eased(t / DROP_SHARE);
    }
    from = i;
  }
}

function eased(share: number): number {
  const t = clamp(share, 0, 1);
  return t * t * (3 - 2 * t);
}

/** Each pose follows from the one before, so the elbow keeps its side and no angle jumps a whole turn. */
function samplePoses(samples: readonly Sample[], gs: number): { arm: number; hand: number }[] {
  let before: { arm: number; hand: number } | undefined;
  return samples.map((sample) => {
    const { x, y } = glyphOf(sample.nib, sample, gs);
    const { arm, hand } = poseFor(x, y, before);
    before = before
      ? { arm: before.arm + turn(arm - before.arm), hand: before.hand + turn(hand - before.hand) }
      : { arm, hand };
    return before;
  });
}

const { shoulder, reachMax, reachMin } = MOXEL_WRITE_RIG;

/**
 * Moves the body just enough for the pencil to reach. `isLevel` keeps the height where possible.
 */
function inReachOf(nib: Place, pivot: Place, { gs, isLevel }: { gs: number; isLevel: boolean }) {
  const [least, most] = [reachMin + 0.25, reachMax - 0.25];
  const { x, y } = glyphOf(nib, pivot, gs);
  const [dx, dy] = [x - shoulder.x, y - shoulder.y];
  const D = Math.hypot(dx, dy);
  if (D >= least && D <= most) return pivot;
  const bound = D < least ? least : most;
  if (isLevel && Math.abs(dy) < bound) {
    const across = Math.sqrt(bound * bound - dy * dy) * (dx < 0 ? -1 : 1);
    return { x: pivot.x + (dx - across) * gs, y: pivot.y };
  }
  const excess = (D - bound) / (D || 1);
  return { x: pivot.x + dx * excess * gs, y: pivot.y + dy * excess * gs };
}
