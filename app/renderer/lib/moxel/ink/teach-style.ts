/**
 * NAME     teach-style: how a beat is shown, and how Moxel stands and points
 * PURPOSE  A lesson is drawn with the pencil. An app is shown with marks and pointing, never with
 *          pencil ink.
 * SCOPE    styleFor and contextFor for a scene's beats; asMark and markMotion for a mark;
 *          pointPose, cursorBox and standBeside for Moxel's body
 * NOTES    Native pixels; pointing turns an arm at the shoulder and does nothing else to it.
 */
import type { ColorWord, Point, PointBeat, ShapeKind } from "../script/beats/beat.ts";
import {
  boxCenter,
  boxesIntersect,
  boxOf,
  clamp,
  growBox,
  okBox,
  roundToTenth,
  scaleOf,
  usablePoints,
  type Box,
} from "../../common/geometry.ts";
import {
  MOXEL_CURSOR_PT,
  MOXEL_GLYPH_VB,
  MOXEL_NIB,
  MOXEL_RIG,
  MOXEL_SHELL_W,
  type Side,
} from "../character/index.ts";
import type { MarkBeat, MarkKind } from "./mark-kit/index.ts";
import type { Place } from "./motion.ts";

/**
 * "pen": drawn or written with Moxel's pencil. "marks": shown as a mark. "none": nothing of its own
 * to show.
 */
export type Style = "pen" | "marks" | "none";

/** A beat as the page resolved it: a target has become a mark, or stands for an element that is not there yet. */
export type ShownBeat =
  | MarkBeat
  | PointBeat
  | { kind: "target"; bounds?: Box }
  | { kind: "text" }
  | { kind: "narrate" }
  | { kind: "msg" }
  | { kind: "step" }
  | { kind: "copy" }
  | { kind: "lang" };

export interface StyleContext {
  lane?: string;
  /** The scene marks screen elements; these are their known bounds. */
  grounded: boolean;
  groundedBoxes: Box[];
  /** Moxel guides through an app. */
  walkthrough: boolean;
  /** The lane was inferred from the beats. */
  inferred: boolean;
  /** Moxel was asked to draw: small parts keep their size. */
  figure?: true;
  k?: number;
}

/** Free shapes that make a figure: a ring or two with a few words may as well be about a button. */
const FIGURE_MIN = 3;
/** Within this many points of a control, a free shape is about the control. */
const NEAR_PX = 24;
const SILENT: readonly ShownBeat["kind"][] = ["narrate", "msg", "step", "copy", "lang"];

export function styleFor(beat: ShownBeat | null | undefined, context: StyleContext): Style {
  if (!beat || SILENT.includes(beat.kind)) return "none";
  if (beat.kind === "point") return "none" in beat ? "none" : "marks";
  if (beat.kind !== "shape" && beat.kind !== "text") return "marks";
  if (beat.kind === "shape" && beat.__grounded) return "marks";
  if (context.walkthrough || context.lane !== "teach") return "marks";
  if (beat.kind === "text" || beat.shape === "sketch") return "pen";
  return isNearGrounded(beat, context) ? "marks" : "pen";
}

function isNearGrounded(beat: MarkBeat, { groundedBoxes, grounded, k }: StyleContext): boolean {
  const box = shapeBox(beat);
  if (groundedBoxes.length === 0 || !box) return grounded;
  // edges that touch count
  const near = growBox(box, NEAR_PX * scaleOf(k) + 1e-6);
  return groundedBoxes.some((other) => boxesIntersect(near, growBox(other, 1e-6)));
}

export function contextFor(
  beats: readonly ShownBeat[],
  info: { lane?: string; session?: boolean; k?: number } = {},
): StyleContext {
  const groundedBoxes: Box[] = [];
  let [grounded, free, subject] = [false, 0, false];
  for (const beat of beats) {
    if (beat.kind === "target") {
      grounded = true;
      if (okBox(beat.bounds)) groundedBoxes.push(beat.bounds);
    } else if (beat.kind === "text") subject = true;
    else if (beat.kind !== "shape") continue;
    else if (beat.__grounded || beat.__unresolvedPlaceholder) {
      grounded = true;
      const box = beat.__unresolvedPlaceholder ? null : shapeBox(beat);
      if (box) groundedBoxes.push(box);
    } else {
      free++;
      if (beat.shape === "sketch" || beat.square) subject = true;
    }
  }
  const named = info.lane?.trim().toLowerCase() ?? "";
  const asked = named.replace(/^(teach|guide)-.*/, "$1"); // the drawing call of a planned turn
  const walkthrough = info.session === true || asked === "guide";
  const isFigure = !grounded && !walkthrough && free >= FIGURE_MIN;
  const lane = asked || (walkthrough ? "guide" : subject || isFigure ? "teach" : "");
  return {
    grounded,
    groundedBoxes,
    walkthrough,
    inferred: !asked,
    ...(lane ? { lane } : {}),
    ...(isFigure && lane === "teach" ? { figure: true as const } : {}),
    ...(info.k && info.k > 0 ? { k: info.k } : {}),
  };
}

// ---- marks ----------------------------------------------------------------------------------------------------------

export function shapeBox(beat: ShownBeat | null | undefined): Box | null {
  if (beat?.kind !== "shape") return null;
  if (okBox(beat.box)) return { ...beat.box };
  const points = usablePoints(beat.coords);
  const [centre, second] = points;
  if ((beat.shape === "circle" || beat.shape === "ellipse") && centre && second) {
    const [rx, ry] = beat.shape === "circle" ? round(centre, second) : second.map(Math.abs);
    return rx !== undefined && ry !== undefined
      ? { x: centre[0] - rx, y: centre[1] - ry, w: 2 * rx, h: 2 * ry }
      : null;
  }
  return boxOf(points);
}

function round([cx, cy]: Point, [x, y]: Point): [number, number] {
  const r = Math.hypot(x - cx, y - cy);
  return [r, r];
}

const SHAPE_KIND: Readonly<Partial<Record<ShapeKind, MarkKind>>> = {
  circle: "ring",
  ellipse: "oval",
  rect: "box",
  arrow: "arrow",
};
/** The colours that a free shape keeps as a mark; with any other it takes the painter's own. */
const MARK_SKINS: readonly (ColorWord | undefined)[] = [
  "turquoise",
  "teal",
  "coral",
  "yellow",
  "purple",
  "white",
];

/** A shape that the reply drew, as a mark; null for what has no such form. */
export function asMark(beat: MarkBeat): MarkBeat | null {
  if (beat.__grounded) return beat;
  const form = markForm(beat);
  if (!form) return null;
  const { color, ...rest } = beat;
  return {
    ...rest,
    ...form,
    crisp: true,
    handles: [],
    mark: SHAPE_KIND[beat.shape] ?? "underline",
    ...(color && MARK_SKINS.includes(color) ? { color } : {}),
  };
}

function markForm({ shape, coords }: MarkBeat): Pick<MarkBeat, "shape" | "coords" | "rx"> | null {
  const points = usablePoints(coords);
  const [a, b] = points;
  const last = points.at(-1);
  if (!a || !b || !last) return null;
  switch (shape) {
    case "circle":
      return round(a, b)[0] > 0 ? { shape, coords: points } : null;
    case "ellipse":
      return b[0] > 0 && b[1] > 0 ? { shape, coords: points } : null;
    case "rect": {
      const [w, h] = [Math.abs(b[0] - a[0]), Math.abs(b[1] - a[1])];
      // a soft loop, never a frame
      return w > 0 && h > 0 ? { shape, coords: points, rx: Math.min(w, h) / 2 } : null;
    }
    case "arrow":
      return { shape, coords: [a, last] };
    case "curve": {
      const sampled = alongCurve(points);
      return sampled ? { shape: "path", coords: sampled } : null;
    }
    case "polygon":
      return { shape: "path", coords: points.length >= 3 ? [...points, a] : points };
    case "path":
    case "line":
      return { shape: "path", coords: points };
    case "sketch":
    case "dot":
    case "spot":
    case "group":
      return null;
  }
}

/** The points along a start, then two controls and an end for each piece; null without one whole piece. */
function alongCurve(points: readonly Point[]): Point[] | null {
  const [start] = points;
  if (!start || points.length < 4) return null;
  const out: Point[] = [start];
  for (let i = 0; i + 3 < points.length; i += 3) {
    const piece = points.slice(i, i + 4);
    for (let step = 1; step <= 12; step++) {
      const t = step / 12;
      const weights = [(1 - t) ** 3, 3 * t * (1 - t) ** 2, 3 * t * t * (1 - t), t ** 3];
      const at = (axis: 0 | 1) =>
        roundToTenth(piece.reduce((sum, point, j) => sum + point[axis] * (weights[j] ?? 0), 0));
      out.push([at(0), at(1)]);
    }
  }
  return out;
}

export interface MarkMotion {
  kind: string;
  /** Along its line, out of its centre, or over its area. */
  draw: "sweep" | "pop" | "fade";
  ms: number;
  easing: string;
  from: "path" | "centre" | "area";
  /** No pencil ever traces a mark. */
  pencil: false;
  scaleFrom?: number;
}

type Motion = Omit<MarkMotion, "kind" | "pencil">;
const DEFAULT_MOTION: Motion = {
  draw: "sweep",
  ms: 520,
  easing: "cubic-bezier(0.22, 1, 0.36, 1)",
  from: "path",
};
const POP: Motion = {
  draw: "pop",
  ms: 320,
  easing: "cubic-bezier(0.2, 0.8, 0.3, 1.25)",
  from: "centre",
  scaleFrom: 0.4,
};
const MOTION: ReadonlyMap<string, Motion> = new Map([
  ["underline", { ...DEFAULT_MOTION, ms: 380 }],
  ["strike", { ...DEFAULT_MOTION, ms: 380 }],
  ["highlight", { ...DEFAULT_MOTION, ms: 460 }],
  ["bracket", { ...DEFAULT_MOTION, ms: 380 }],
  ["tick", { ...DEFAULT_MOTION, ms: 300 }],
  ["cross", { ...DEFAULT_MOTION, ms: 300 }],
  ["arrow", { ...DEFAULT_MOTION, ms: 420 }],
  ["pin", POP],
  ["badge", POP],
  ["dot", POP],
  ["snip", { draw: "fade", ms: 320, easing: "ease-out", from: "area" }],
]);

/** A mark's entrance animation. `kind` is a kit kind or a shape kind. */
export function markMotion(kind: string, options: { reduceMotion?: boolean } = {}): MarkMotion {
  const shapes: Readonly<Record<string, MarkKind>> = SHAPE_KIND;
  const name = Object.hasOwn(shapes, kind) ? (shapes[kind] ?? kind) : kind;
  const motion = MOTION.get(name) ?? DEFAULT_MOTION;
  return { ...motion, kind, pencil: false, ...(options.reduceMotion ? { ms: 0 } : {}) };
}

// ---- Moxel's body ----

/** The drawing's measurements. */
export const GLYPH_VB = MOXEL_GLYPH_VB;
const NIB = MOXEL_NIB;
const SHELL_W = MOXEL_SHELL_W;
const CURSOR_PT = MOXEL_CURSOR_PT;

/**
 * How far each arm may turn to point, in degrees clockwise: out and up to the side, and slightly
 * across the front.
 */
export const ARC = Object.freeze({ l: [-24, 108], r: [-108, 24] } as const);
const SHOULDER = { l: MOXEL_RIG.shoulderL, r: MOXEL_RIG.shoulderR };
const PALM = { l: MOXEL_RIG.gripL, r: MOXEL_RIG.gripR };
/** From the shoulder to the end of the mitten. */
const ARM_LENGTH = 20.7;

export interface PointPose {
  side: Side;
  /** The turn of that arm's group. */
  shoulderDeg: number;
  /** The target lies outside the arm's arc. */
  clamped: boolean;
  shoulder: Place;
  /** The end of the mitten. */
  tip: Place;
}

/** Turns an arm toward a target. `body` is the frame of the drawing. */
export function pointPose(body: Box | null, target: Box | Place | null): PointPose | null {
  if (!okBox(body) || !(body.w > 0) || !target) return null;
  const aim = "w" in target ? (okBox(target) ? boxCenter(target) : null) : target;
  if (!aim || !Number.isFinite(aim.x) || !Number.isFinite(aim.y)) return null;
  const scale = body.w / GLYPH_VB.w;
  const placed = ({ x, y }: Place): Place => ({
    x: body.x + (x - GLYPH_VB.x) * scale,
    y: body.y + (y - GLYPH_VB.y) * scale,
  });
  const away = (side: Side) => {
    const { x, y } = placed(SHOULDER[side]);
    return Math.hypot(aim.x - x, aim.y - y);
  };
  const side: Side = away("l") < away("r") ? "l" : "r";
  const shoulder = placed(SHOULDER[side]);
  const hanging = angleOf(SHOULDER[side], PALM[side]);
  const wanted = wrapped(angleOf(shoulder, aim) - hanging);
  const turned = clampArc(side, wanted);
  const reach = ARM_LENGTH * scale;
  const along = ((hanging + turned) * Math.PI) / 180;
  return {
    side,
    shoulderDeg: roundToTenth(turned),
    clamped: turned !== wanted,
    shoulder,
    tip: { x: shoulder.x + reach * Math.cos(along), y: shoulder.y + reach * Math.sin(along) },
  };
}

/** A turn outside an arm's arc goes to the arc's nearer end. */
function clampArc(side: Side, degrees: number): number {
  const [least, most] = ARC[side];
  if (degrees >= least && degrees <= most) return degrees;
  return Math.abs(wrapped(degrees - least)) <= Math.abs(wrapped(degrees - most)) ? least : most;
}

function angleOf(from: Place, to: Place): number {
  return (Math.atan2(to.y - from.y, to.x - from.x) * 180) / Math.PI;
}
function wrapped(angle: number): number {
  return angle - 360 * Math.round(angle / 360);
}

/** The frame of Moxel's drawing as a cursor, when its nib lies at a place. */
export function cursorBox(nib: Place | null | undefined, k?: number): Box | null {
  if (!nib || !Number.isFinite(nib.x) || !Number.isFinite(nib.y)) return null;
  const scale = glyphScale(k);
  const { x, y, w, h } = GLYPH_VB;
  return {
    x: nib.x - (NIB.x - x) * scale,
    y: nib.y - (NIB.y - y) * scale,
    w: w * scale,
    h: h * scale,
  };
}

/** The area that Moxel covers there, from the ears to the soles. */
export function drawnBody(nib: Place | null | undefined, k?: number): Box | null {
  const frame = cursorBox(nib, k);
  const scale = glyphScale(k);
  return (
    frame && {
      x: frame.x + (DRAWN.x - GLYPH_VB.x) * scale,
      y: frame.y + (DRAWN.y - GLYPH_VB.y) * scale,
      w: DRAWN.w * scale,
      h: DRAWN.h * scale,
    }
  );
}

/** Native pixels per glyph unit of the cursor. */
export function glyphScale(k?: number): number {
  return (CURSOR_PT * scaleOf(k)) / SHELL_W;
}

export interface StandOptions {
  k?: number;
  viewBox?: { w: number; h: number };
  /** The nib's position. The nearest free place is chosen. */
  from?: Place | null;
  /** What Moxel keeps off: the page's words, labels, cards. */
  placed?: readonly Box[];
}

export interface Stand {
  nib: Place;
  side: "left" | "right" | "above" | "below";
  box: Box;
}

/** Moxel's drawn body within its frame, from the ears to the soles. */
const DRAWN = { x: 8, y: 27, w: 108, h: 112 };
const MARGIN_PT = 6;
const GAP_PT = 18;

/** Returns a place beside a target from which to point at it; null when all are taken. */
export function standBeside(thing: Box, options: StandOptions = {}): Stand | null {
  if (!okBox(thing)) return null;
  const { viewBox, from, placed = [] } = options;
  const k = scaleOf(options.k);
  const scale = glyphScale(k);
  const { x: left, y: top, w, h } = GLYPH_VB;
  const taken = placed.map((box) => growBox(box, 2 * k));
  const stands = besidePlaces(thing, scale, GAP_PT * k).flatMap(({ side, x, y }): Stand[] => {
    const margin = MARGIN_PT * k;
    const within = (at: number, size: number, room: number | undefined) =>
      room === undefined ? at : clamp(at, margin, Math.max(margin, room - margin - size));
    const frame = {
      x: within(x, w * scale, viewBox?.w),
      y: within(y, h * scale, viewBox?.h),
    };
    const nib = {
      x: frame.x + (NIB.x - left) * scale,
      y: frame.y + (NIB.y - top) * scale,
    };
    const body = drawnBody(nib, k);
    if (!body || boxesIntersect(body, thing) || taken.some((box) => boxesIntersect(box, body)))
      return [];
    return [{ nib, side, box: { ...frame, w: w * scale, h: h * scale } }];
  });
  const far = ({ nib, box }: Stand) => {
    const isAwkward = pointPose(box, thing)?.clamped === true;
    const way = from ? Math.hypot(nib.x - from.x, nib.y - from.y) : 0;
    return way + (isAwkward ? 1e6 : 0);
  };
  return stands.reduce<Stand | null>(
    (best, stand) => (best && far(best) <= far(stand) ? best : stand),
    null,
  );
}

/** Frames whose shoulders are level with the thing, or that stand above or below it. */
function besidePlaces({ x, y, w, h }: Box, scale: number, gap: number) {
  const { x: left, y: top } = GLYPH_VB;
  const edge = (glyph: number, from: number) => (glyph - from) * scale;
  const level = y + h / 2 - edge(MOXEL_RIG.shoulderL.y, top);
  const centred = x + w / 2 - edge(DRAWN.x + DRAWN.w / 2, left);
  const rises = [0, 14, -14, 28, -28].map((rise) => rise * scale);
  const shifts = [0, 40, -40].map((shift) => shift * scale);
  return [
    ...rises.flatMap((rise) => [
      { side: "right" as const, x: x + w + gap - edge(DRAWN.x, left), y: level + rise },
      { side: "left" as const, x: x - gap - edge(DRAWN.x + DRAWN.w, left), y: level + rise },
    ]),
    ...shifts.flatMap((shift) => [
      { side: "below" as const, x: centred + shift, y: y + h + gap - edge(DRAWN.y, top) },
      { side: "above" as const, x: centred + shift, y: y - gap - edge(DRAWN.y + DRAWN.h, top) },
    ]),
  ];
}
