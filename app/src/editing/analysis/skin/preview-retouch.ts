/**
 * NAME     preview-retouch: a picture of a face before and after the skin touch-up
 * SCOPE    previewRetouch reads one moment of a recording; previewStill draws the picture
 */
import { encodePng } from "../png.ts";
import type { SkinRange } from "./colour-mirrors.ts";
import {
  isSampled,
  type SampledFrame,
  sampleFrames,
  type SamplerDeps,
  type Size,
} from "./sample-frames.ts";
import { type RetouchRecipe, type RetouchResult, simulateRetouch } from "./simulate-retouch.ts";
import type { FaceShapes } from "./skin-facts.ts";

export const APPROXIMATION = {
  approximate: true,
  note: "This is an approximation. The editor's own render can look a little different.",
} as const;

const GAP = 4;
/** The face's own radius, and a quarter of it around. */
const AROUND = 1.25;

export interface PreviewRequest {
  /** The recording. */
  file: string;
  /** Seconds. */
  t: number;
  shapes: Partial<FaceShapes>;
  colour: SkinRange | null;
  sim: RetouchRecipe;
  /** The recording's size as shown. */
  source: Size;
  /** Seed of the grain. */
  seed?: number;
}
export type RetouchPreview = typeof APPROXIMATION & {
  png: Buffer;
  frame: SampledFrame;
  result: RetouchResult;
};

export async function previewRetouch(
  { file, t, shapes, colour, sim, source, seed }: PreviewRequest,
  deps: SamplerDeps,
): Promise<RetouchPreview> {
  const { face } = shapes;
  if (!face) throw new TypeError("the face shapes are required");
  const half = Math.max(face.rx, face.ry) * AROUND + (face.feather ?? NaN);
  const [x, y] = [Math.floor(face.cx - half), Math.floor(face.cy - half)];
  const side = Math.ceil(2 * half);
  const crop = { x, y, w: side, h: side };
  const [frame] = await sampleFrames(file, [{ t, crop }], deps, { source });
  if (!frame || !isSampled(frame)) throw new Error(frame?.error || "no picture at that time");
  const options = seed === undefined ? {} : { seed };
  const result = simulateRetouch(frame, { ...shapes, face }, colour, sim, options);
  return { ...APPROXIMATION, png: previewStill(frame, result), frame, result };
}

/** Before on the left, after on the right, with a white gap between them. */
export function previewStill(frame: SampledFrame, { data, roi }: RetouchResult): Buffer {
  const width = 2 * roi.width + GAP;
  const picture = new Uint8Array(width * roi.height * 4).fill(255);
  for (let row = 0; row < roi.height; row += 1) {
    const from = ((roi.y + row) * frame.width + roi.x) * 4;
    const to = from + roi.width * 4;
    picture.set(frame.data.subarray(from, to), row * width * 4);
    picture.set(data.subarray(from, to), (row * width + roi.width + GAP) * 4);
  }
  for (let alpha = 3; alpha < picture.length; alpha += 4) picture[alpha] = 255;
  return encodePng({ width, height: roi.height, data: picture });
}
