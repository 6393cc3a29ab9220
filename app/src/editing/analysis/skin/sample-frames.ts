/**
 * NAME     sample-frames: decodes single pictures of a recording at chosen times
 * PURPOSE  Colour, captions and skin are measured on the computer, from a few small pictures.
 * SCOPE    Only reads the recording. The pictures pass through a temporary folder, which is removed.
 * NOTES    One bad picture doesn't fail the others. It comes back with the reason in `error`.
 */
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, isAbsolute, join } from "node:path";
import type { Platform, Runner } from "#main/platform/types.ts";
import { isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { FRAME_SAMPLER } from "./frame-sampler-script.ts";

export interface Size {
  width: number;
  height: number;
}

/** In pixels of the recording as shown. */
export interface PixelBox {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface PictureRequest {
  /** In seconds. */
  t: number;
  /** The longer side. When absent, the picture keeps its size. */
  max?: number;
  /** Always read at full size. */
  crop?: PixelBox;
}

/** A point of the recording lies at `x * k - x0`, `y * k - y0`. */
export interface SampledFrame extends Size {
  t: number;
  /** When the decoded frame itself begins, in seconds. */
  at_s: number | null;
  /** RGBA, 8 bits each, top row first. */
  data: Uint8Array;
  x0: number;
  y0: number;
  /** Picture pixels per pixel of the recording. */
  k: number;
  /** The whole picture's size, before it was cropped. */
  full: Size;
}

export interface FailedFrame {
  t: number;
  error: string;
}

export interface SamplerDeps {
  platform: { video: Pick<Platform["video"], "decode"> };
  run?: Runner;
  /** Where the temporary folder is made. */
  tmpdir?: string;
}

export const MAX_REQUESTS = 48;

const MAX_SIDE = 8192;
const TIMEOUT_MS = 600_000;
const NO_PICTURES = "the media framework gave no pictures";

export async function sampleFrames(
  file: string,
  requests: readonly PictureRequest[],
  { platform, run, tmpdir: parent = tmpdir() }: SamplerDeps,
  { source }: { source: Size },
): Promise<(SampledFrame | FailedFrame)[]> {
  if (!isAbsolute(file)) throw new TypeError("the recording must be an absolute path");
  if (!(source.width > 0 && source.height > 0))
    throw new TypeError("the recording's size is required");
  if (requests.length === 0 || requests.length > MAX_REQUESTS)
    throw new RangeError(`ask for 1 to ${MAX_REQUESTS} pictures at a time`);
  const req = requests.map((request) => decodeRequest(request, source));

  const folder = await mkdtemp(join(parent, "ot-skin-"));
  try {
    const input = { file, outFile: folder, req };
    const options = { script: FRAME_SAMPLER, timeout: TIMEOUT_MS, ...(run && { run }) };
    const decoded = await platform.video.decode("skin", input, options);
    if (!decoded.ok)
      throw new Error(`the pictures could not be read: ${decoded.detail ?? decoded.reason}`);
    const entries = listOf(decoded.stdout, requests.length);
    const frames: (SampledFrame | FailedFrame)[] = [];
    for (const [i, { t }] of requests.entries())
      frames.push(await readPicture(entries[i], { t, folder, source }));
    return frames;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

export function isSampled(frame: SampledFrame | FailedFrame): frame is SampledFrame {
  return !("error" in frame);
}

function decodeRequest({ t, max, crop }: PictureRequest, source: Size) {
  if (!isNumber(t) || t < 0)
    throw new RangeError("each picture needs a time of at least 0 seconds");
  if (crop) return { t, max: 0, crop: cropShares(crop, source) };
  return { t, max: isNumber(max) && max > 0 ? Math.min(MAX_SIDE, Math.round(max)) : 0, crop: null };
}

/** Cuts the crop to the picture. */
function cropShares({ x, y, w, h }: PixelBox, { width, height }: Size): number[] {
  if (![x, y, w, h].every(isNumber) || w <= 0 || h <= 0)
    throw new RangeError("a crop needs x, y, w and h");
  const [left, top] = [Math.max(0, x), Math.max(0, y)];
  const [right, bottom] = [Math.min(width, x + w), Math.min(height, y + h)];
  if (right <= left || bottom <= top) throw new RangeError("the crop is outside the picture");
  return [left / width, top / height, right / width, bottom / height];
}

function listOf(stdout: string, count: number): unknown[] {
  let list: unknown;
  try {
    list = JSON.parse(stdout.trim());
  } catch (cause) {
    throw new Error(NO_PICTURES, { cause });
  }
  if (!Array.isArray(list) || list.length !== count) throw new Error(NO_PICTURES);
  return list;
}

async function readPicture(
  entry: unknown,
  { t, folder, source }: { t: number; folder: string; source: Size },
): Promise<SampledFrame | FailedFrame> {
  if (!isRecord(entry)) return { t, error: "no picture" };
  const { file, error } = entry;
  if (error) return { t, error: typeof error === "string" ? error : "no picture" };
  // Nothing outside the folder is read, whatever the decoder answers.
  if (typeof file !== "string" || dirname(file) !== folder)
    return { t, error: "the picture was not where it was asked for" };
  const data = await readFile(file);
  const [width, height] = [numberOf(entry, "width"), numberOf(entry, "height")];
  if (!(width > 0 && height > 0) || data.length !== width * height * 4)
    return { t, error: "the picture was cut short" };
  const [fullWidth, fullHeight] = pairOf(entry["full"]) ?? [width, height];
  const [value, timescale] = pairOf(entry["at"]) ?? [0, 0];
  return {
    t,
    at_s: timescale > 0 ? value / timescale : null,
    width,
    height,
    data,
    x0: numberOf(entry, "x0"),
    y0: numberOf(entry, "y0"),
    k: fullWidth / source.width,
    full: { width: fullWidth, height: fullHeight },
  };
}

function numberOf(record: UnknownRecord, key: string): number {
  const value = record[key];
  return isNumber(value) ? value : 0;
}

function pairOf(value: unknown): [number, number] | null {
  if (!Array.isArray(value)) return null;
  const [first, second] = value.map(Number);
  return isNumber(first) && isNumber(second) ? [first, second] : null;
}
