/**
 * NAME     skin-facts: measures the skin of one face, for the video engine's touch-up
 * PURPOSE  The engine decides how much to smooth from these numbers. The picture stays here.
 * SCOPE    skinFacts, factsOfFaces, and the shapes that the engine draws around a face. Pure.
 * NOTES    A large face is measured in a smaller picture of it. It still takes a third of a second.
 */
import { attempt } from "#main/shared/errors.ts";
import type { SkinRange } from "./colour-mirrors.ts";
import { gaussMasked, noiseSigma } from "./filters.ts";
import { faceRoi, type MaskEllipse, maskWeights, planes, type Region } from "./masks.ts";
import type { SampledFrame } from "./sample-frames.ts";

/** In pixels of the recording. */
export interface FaceShapes {
  face: MaskEllipse;
  eyes?: MaskEllipse[];
  brows?: MaskEllipse[];
  lips?: MaskEllipse[];
  under_eyes?: MaskEllipse[];
}
/** Which shapes make one mask, and which are left out of it. */
export const MASK_SETS = {
  skin: { of: ["face"], but: ["eyes", "brows", "lips"] },
  under_eyes: { of: ["under_eyes"], but: ["eyes"] },
  detail: { of: ["eyes", "brows", "lips"], but: [] },
} as const satisfies Record<
  string,
  { of: readonly (keyof FaceShapes)[]; but: readonly (keyof FaceShapes)[] }
>;
export type MaskSet = keyof typeof MASK_SETS;

/** Levels are of 8 bits. */
export interface SkinFacts {
  /** Seconds. */
  t: number;
  /** The share of the face that is skin. */
  skin: number;
  /** How much the luma varies at the size of pores, in levels. */
  texture: number;
  /** How uneven the skin's colour is, in levels. */
  blotches: number;
  /** The share of the face that shines. */
  shine: number;
  /** The camera's noise, in levels. Null for a face that is too small to tell. */
  noise: number | null;
  /** Spots that are darker than the skin around them, by their place and radius in the recording. */
  marks: { x: number; y: number; r: number }[];
  /** How many there are. */
  marks_count: number;
}

const MAX_PIXELS = 120_000;
/** Sizes as shares of the face's smaller radius. */
const PORE = 0.02;
const WIDE = 0.16;
/** A larger dark patch is the shadow of a nose or a lip. */
const MAX_MARK = 0.12;
const DARKER = 6;
const BRIGHTER = 42;
const MAX_MARKS = 40;
const MIN_SKIN = 64;
const NOISE_SIDE = 400;

function shapesIn(shapes: FaceShapes, names: readonly (keyof FaceShapes)[]): MaskEllipse[] {
  return names.flatMap((name) => shapes[name] ?? []);
}

/** The weight of one mask over a region. With a colour range, only skin counts. */
export function maskOf(
  frame: SampledFrame,
  roi: Region,
  shapes: FaceShapes,
  { set, colour }: { set: MaskSet; colour: SkinRange | null },
): { shape: Float32Array; weight: Float32Array } {
  const { of, but } = MASK_SETS[set];
  const own = maskWeights(frame, roi, shapesIn(shapes, of), colour);
  const out = maskWeights(frame, roi, shapesIn(shapes, but), null).shape;
  const without = (plane: Float32Array) => plane.map((weight, i) => weight * (1 - (out[i] ?? 0)));
  return { shape: without(own.shape), weight: without(own.weight) };
}

/** Throws for a face that is outside the picture, or shows no skin. */
export function skinFacts(frame: SampledFrame, shapes: FaceShapes, colour: SkinRange): SkinFacts {
  const whole = faceRoi(frame, shapes);
  if (whole.width < 2 || whole.height < 2) throw new RangeError("the face is not in the picture");
  const step = Math.max(1, Math.ceil(Math.sqrt((whole.width * whole.height) / MAX_PIXELS)));
  const small = step > 1 ? shrunk(frame, step) : frame;
  const roi = faceRoi(small, shapes);
  const { width: w, height: h } = roi;
  const { shape, weight } = maskOf(small, roi, shapes, { set: "skin", colour });
  const skin = sumOf(weight);
  if (skin < MIN_SKIN) throw new RangeError("no skin was found in the face");

  const { Y, Cb, Cr } = planes(small, roi);
  const radius = Math.min(shapes.face.rx, shapes.face.ry) * small.k;
  const [fine, wide] = [Math.max(0.8, radius * PORE), Math.max(3, radius * WIDE)];
  const soft = gaussMasked(Y, weight, w, h, fine);
  const base = gaussMasked(Y, weight, w, h, wide);
  const uneven = [Cb, Cr].map((plane) => {
    const near = gaussMasked(plane, weight, w, h, fine * 3);
    return spread(near, gaussMasked(plane, weight, w, h, wide), weight);
  });
  const level = sumOf(Y.map((value, i) => value * (weight[i] ?? 0))) / skin;
  const shines = shape.map((inside, i) => {
    const isBright = (Y[i] ?? 0) > Math.min(245, level + BRIGHTER);
    const isPale = Math.abs(Cr[i] ?? 0) < 14;
    return isBright && isPale ? inside : 0;
  });
  const spots = marksIn(soft, base, weight, w).filter(({ r }) => r <= radius * MAX_MARK);
  const marks = spots.slice(0, MAX_MARKS).map(({ x, y, r }) => ({
    x: rounded((x + roi.x + small.x0) / small.k, 1),
    y: rounded((y + roi.y + small.y0) / small.k, 1),
    r: rounded(r / small.k, 1),
  }));
  return {
    t: frame.t,
    skin: rounded(skin / Math.max(1, sumOf(shape)), 3),
    texture: rounded(spread(Y, soft, weight), 2),
    blotches: rounded(Math.hypot(...uneven), 2),
    shine: rounded(sumOf(shines) / Math.max(1, sumOf(shape)), 3),
    noise: noiseIn(frame, whole),
    marks,
    marks_count: spots.length,
  };
}

/** One face, in a picture of it. */
export interface FaceFrame {
  frame: SampledFrame;
  shapes: FaceShapes;
}

/** Null for a face that can't be measured. */
export function factsOfFaces(faces: readonly FaceFrame[], colour: SkinRange): (SkinFacts | null)[] {
  return faces.map(({ frame, shapes }) => attempt(() => skinFacts(frame, shapes, colour)) ?? null);
}

const sumOf = (plane: Float32Array): number => plane.reduce((sum, value) => sum + value, 0);
const rounded = (value: number, digits: number): number => Number(value.toFixed(digits));

/** The weighted distance of two planes. */
function spread(a: Float32Array, b: Float32Array, weight: Float32Array): number {
  const squares = a.map((value, i) => (value - (b[i] ?? 0)) ** 2 * (weight[i] ?? 0));
  return Math.sqrt(sumOf(squares) / Math.max(1, sumOf(weight)));
}

/** The largest first. */
function marksIn(soft: Float32Array, base: Float32Array, weight: Float32Array, w: number) {
  const isDark = (i: number) => (weight[i] ?? 0) > 0.5 && (base[i] ?? 0) - (soft[i] ?? 0) > DARKER;
  const seen = new Uint8Array(soft.length);
  const marks: { x: number; y: number; r: number }[] = [];
  for (let start = 0; start < soft.length; start += 1) {
    if (seen[start] || !isDark(start)) continue;
    const open = [start];
    seen[start] = 1;
    let [area, x, y] = [0, 0, 0];
    for (let i = open.pop(); i !== undefined; i = open.pop()) {
      area += 1;
      x += i % w;
      y += Math.floor(i / w);
      const column = i % w;
      const around = [
        i - w,
        i + w,
        ...(column > 0 ? [i - 1] : []),
        ...(column < w - 1 ? [i + 1] : []),
      ];
      for (const next of around) {
        if (next < 0 || next >= soft.length || seen[next] || !isDark(next)) continue;
        seen[next] = 1;
        open.push(next);
      }
    }
    if (area >= 3) marks.push({ x: x / area, y: y / area, r: Math.sqrt(area / Math.PI) });
  }
  return marks.toSorted((a, b) => b.r - a.r);
}

/** Read at full size: a smaller picture has less noise. */
function noiseIn(frame: SampledFrame, face: Region): number | null {
  const width = Math.min(NOISE_SIDE, face.width);
  const height = Math.min(NOISE_SIDE, face.height);
  const x = face.x + Math.floor((face.width - width) / 2);
  const y = face.y + Math.floor((face.height - height) / 2);
  const sigma = noiseSigma(planes(frame, { x, y, width, height }).Y, width, height);
  return sigma === null ? null : rounded(sigma, 2);
}

/** Each pixel is the mean of a square of `step` pixels. */
function shrunk(frame: SampledFrame, step: number): SampledFrame {
  const { data, width, height, x0, y0, k, full } = frame;
  const [w, h] = [Math.floor(width / step), Math.floor(height / step)];
  const small = new Uint8Array(w * h * 4);
  for (let y = 0; y < h; y += 1)
    for (let x = 0; x < w; x += 1)
      for (let channel = 0; channel < 3; channel += 1) {
        let sum = 0;
        for (let dy = 0; dy < step; dy += 1)
          for (let dx = 0; dx < step; dx += 1)
            sum += data[((y * step + dy) * width + x * step + dx) * 4 + channel] ?? 0;
        small[(y * w + x) * 4 + channel] = Math.round(sum / (step * step));
      }
  const size = { width: full.width / step, height: full.height / step };
  return {
    ...frame,
    data: small,
    width: w,
    height: h,
    x0: x0 / step,
    y0: y0 / step,
    k: k / step,
    full: size,
  };
}
