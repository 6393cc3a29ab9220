/**
 * NAME     shape-boxes: where a shape's ink will land, known before it is painted
 * PURPOSE  Balloons, notes, cards and the character keep off ink that is still to be drawn.
 * SCOPE    Exports normalizeShapeBeat, the obstacle boxes of a shape and of a scene, and shapeAnchorPoint.
 *          Pure; native pixels.
 * NOTES    The boxes must mirror what `shapes/` paints, including the ring floor.
 */
import { attempt } from "#page/lib/common/attempt.ts";
import {
  type Box,
  boxCenter,
  boxOf,
  cornersOf,
  growBox,
  type Pair,
  type Point,
  usablePoints,
} from "#page/lib/common/geometry.ts";
import { type MarkBeat, roundRect } from "#page/lib/moxel/ink/mark-kit/index.ts";
import { contextFor, type ShownBeat } from "#page/lib/moxel/ink/teach-style.ts";
import { isFinitePoint, positiveOr } from "./boxes.ts";
import { bezierChainSample } from "./sketch-path.ts";

export interface StrokeBox extends Box {
  /** The mark on the scene's own writing that this box stands for, until that mark is fitted. */
  ownMark?: MarkBeat;
  /** The fitted shape that this box stands for, until that shape is painted. */
  planned?: MarkBeat;
}

export interface RingOptions {
  /** Free rings keep their radius, however small. */
  ownRadius?: boolean;
  k?: number | undefined;
}

const STROKE_PAD_PX = 10;
const RING_FLOOR_PT = 30;
const ELLIPSE_SAMPLES = 48;
const CHORD_PX = 48;
/** A slanted segment is covered by boxes whose shorter side is at most this long before padding. */
const SLANT_PX = 12;
/** Bounds the work for coordinates far off the screen. */
const MAX_PIECES = 512;
const DOT_RADIUS_PX = 7;
const HALO_FACTOR = 2.2;

/** The least radius of a free ring, so that a tiny one still reads. */
export function ringFloorPx(k?: number): number {
  return RING_FLOOR_PT * positiveOr(k, 2);
}

/** Returns the radius at which a circle is painted. */
export function ringRadius(ring: MarkBeat, { ownRadius, k }: RingOptions = {}): number {
  const [centre, rim] = usablePoints(ring.coords);
  if (!centre || !rim) return 0;
  const written = Math.hypot(rim[0] - centre[0], rim[1] - centre[1]);
  const isKept = ownRadius || ring.__grounded || ring.__figure || ring.crisp;
  return isKept ? written : Math.max(written, ringFloorPx(k));
}

/** Reduces a line, rect, ellipse or curve to a path or a polygon. Anything else is returned as it is. */
export function normalizeShapeBeat(beat: MarkBeat): MarkBeat {
  const points = usablePoints(beat.coords);
  const [a, b] = points;
  if (!a || !b) return beat;
  const asPath = (coords: Pair[]): MarkBeat => ({ ...beat, shape: "path", coords });
  if (beat.shape === "line") return asPath([a, b]);
  if (beat.shape === "curve" && points.length >= 4) return asPath(bezierChainSample(points));
  if (beat.shape === "ellipse" && b[0] > 0 && b[1] > 0) {
    return asPath(ellipsePoints(a, b, ELLIPSE_SAMPLES));
  }
  if (beat.shape !== "rect") return beat;
  const { rx = 0 } = beat;
  const box = beatBox(beat);
  return rx > 0 && box && box.w > 0 && box.h > 0
    ? asPath(roundRect(box.x, box.y, box.x + box.w, box.y + box.h, rx))
    : { ...beat, shape: "polygon", coords: [a, [b[0], a[1]], b, [a[0], b[1]]] };
}

/** Returns a closed run of `count` chords: the last point repeats the first. */
function ellipsePoints([cx, cy]: Pair, [rx, ry]: Pair, count: number): Pair[] {
  return Array.from({ length: count + 1 }, (_, i) => {
    const angle = (2 * Math.PI * (i % count)) / count;
    return [cx + rx * Math.cos(angle), cy + ry * Math.sin(angle)];
  });
}

/** Returns the box that a beat's first two points span. */
export function beatBox({ coords }: MarkBeat): Box | null {
  const corners = usablePoints(coords).slice(0, 2);
  return corners.length === 2 ? boxOf(corners) : null;
}

/** Returns boxes that follow a shape's line, so that the inside of a ring stays free. */
export function strokeBoxesForShape(
  beat: MarkBeat,
  pad = STROKE_PAD_PX,
  options: RingOptions = {},
): StrokeBox[] {
  const [first, second] = usablePoints(beat.coords);
  if (!first) return [];
  const p = Number.isFinite(pad) ? pad : STROKE_PAD_PX;
  if (beat.shape === "sketch") {
    const box = beatBox(beat);
    return box ? [growBox(box, p)] : [];
  }
  if (beat.shape === "group") {
    return (beat.parts ?? []).flatMap((part) => strokeBoxesForShape(part, p, options));
  }
  if (beat.shape === "dot") {
    const r = positiveOr(beat.r, DOT_RADIUS_PX);
    const reach = beat.halo ? Math.max(beat.halo, HALO_FACTOR * r) : r;
    return [growBox({ x: first[0], y: first[1], w: 0, h: 0 }, reach + p)];
  }
  if (beat.shape === "spot") {
    // Only a snip's outline blocks.
    const box = beatBox(beat);
    return box ? boxesAlong(cornersOf(box), p, true) : [];
  }
  if (beat.shape === "circle") {
    if (!second) return [];
    const r = ringRadius(beat, options);
    const chords = Math.min(MAX_PIECES, Math.max(8, Math.ceil((2 * Math.PI * r) / CHORD_PX)));
    return boxesAlong(ellipsePoints(first, [r, r], chords), p);
  }

  const { shape, coords } = normalizeShapeBeat(beat);
  const points = usablePoints(coords);
  // The painter draws no flat ellipse and no polygon of two corners, and a short curve as a line.
  if (shape === "ellipse" || (shape === "polygon" && points.length < 3)) return [];
  const reach = beat.style === "marker" ? Math.max(p, positiveOr(beat.width, 0) / 2) : p;
  return boxesAlong(shape === "curve" ? points.slice(0, 2) : points, reach, shape === "polygon");
}

/** Returns boxes that cover every point within `pad` of the line through the points. */
export function boxesAlong(points: readonly Pair[], pad: number, isClosed = false): Box[] {
  return segmentsOf(points, isClosed).flatMap(([[x0, y0], [x1, y1]]) => {
    const [w, h] = [Math.abs(x1 - x0), Math.abs(y1 - y0)];
    const count = Math.min(MAX_PIECES, Math.max(1, Math.ceil(Math.min(w, h) / SLANT_PX)));
    const start = (from: number, to: number, i: number) =>
      from + ((to - from) * (to < from ? i + 1 : i)) / count;
    return Array.from({ length: count }, (_, i) =>
      growBox({ x: start(x0, x1, i), y: start(y0, y1, i), w: w / count, h: h / count }, pad),
    );
  });
}

export function segmentsOf(points: readonly Pair[], isClosed = false): [Pair, Pair][] {
  if (points.length < 2) return [];
  const ends = isClosed ? [...points.slice(1), ...points.slice(0, 1)] : points.slice(1);
  return ends.map((end, i) => [points[i] ?? end, end]);
}

export interface SceneInkOptions {
  /** The turn's lane. */
  lane?: string;
  /** Moxel Life paces the lesson. */
  lifeTeaching?: boolean;
  k?: number;
  /** The marks that lie on the scene's own writing. */
  ownMarks?: ReadonlySet<MarkBeat>;
  /** The shapes that need no boxes, because they are painted already. */
  skip?: ReadonlySet<MarkBeat>;
  /** Returns a beat as it will be painted. */
  fitOf?: (beat: MarkBeat) => MarkBeat | null;
}

/** True for a figure, and for marks that Moxel Life shows over an app. */
export function keepsRingRadius(
  beats: readonly ShownBeat[],
  { lane = "", lifeTeaching = false }: SceneInkOptions,
): boolean {
  const context = contextFor(beats, { lane });
  return context.figure === true || (lifeTeaching && context.lane !== "teach");
}

/** Returns the obstacle boxes of all the scene's shapes. */
export function strokeBoxesFromBeats(
  beats: readonly ShownBeat[],
  options: SceneInkOptions = {},
): StrokeBox[] {
  const { ownMarks, fitOf, k } = options;
  const ring = { ownRadius: keepsRingRadius(beats, options), k };
  return beats.flatMap((beat): StrokeBox[] => {
    if (beat.kind !== "shape" || beat.__unresolvedPlaceholder || options.skip?.has(beat)) return [];
    if (ownMarks?.has(beat)) {
      return strokeBoxesForShape(beat, undefined, ring).map((box) => ({ ...box, ownMark: beat }));
    }
    const planned = attempt(() => fitOf?.(beat)) ?? beat;
    return strokeBoxesForShape(planned, undefined, ring).map((box) => ({ ...box, planned }));
  });
}

/** Returns the point at which a balloon's tail aims when its message is about this shape. */
export function shapeAnchorPoint(beat: MarkBeat): Point | null {
  const centre = statedCentre(beat);
  if (centre !== undefined) return centre;
  const points = usablePoints(normalizeShapeBeat(beat).coords);
  const [first, last] = [points[0], points.at(-1)];
  if (!first || !last) return null;
  if (beat.shape === "arrow") return { x: last[0], y: last[1] };
  const isClosed = points.length > 1 && first[0] === last[0] && first[1] === last[1];
  return meanPoint(isClosed ? points.slice(0, -1) : points);
}

/** Returns the centre of a shape that has one, null if that is unusable, and undefined for other shapes. */
export function statedCentre(beat: MarkBeat): Point | null | undefined {
  const { center, shape, coords } = beat;
  const [first] = coords;
  if (!first) return null;
  if (isFinitePoint(center)) return center;
  if (shape === "sketch" || shape === "spot") {
    const box = beatBox(beat);
    return box && boxCenter(box);
  }
  const isRound = shape === "dot" || shape === "circle" || shape === "ellipse";
  return isRound ? meanPoint(usablePoints([first])) : undefined;
}

export function meanPoint(points: readonly Pair[]): Point | null {
  if (points.length === 0) return null;
  const mean = (axis: 0 | 1) => points.reduce((sum, point) => sum + point[axis], 0) / points.length;
  return { x: mean(0), y: mean(1) };
}
