/**
 * NAME     signatures: reads frames as small brightness pictures and colour histograms
 * PURPOSE  The video engine finds cuts and repeated shots in them, and never gets the pictures themselves.
 * SCOPE    sampleSignatures, signatureOf and packSignatures; readSmall serves the luma read too
 */
import { readFile } from "node:fs/promises";
import { type Rational, rational, rationalText } from "../fcp/media-time.ts";
import {
  decodeRun,
  entryError,
  type FrameDeps,
  NO_RATE,
  type Refused,
  requireAbsolute,
  type StopSignal,
} from "./decode-run.ts";
import {
  HSV_BINS,
  HUE_BINS,
  HUE_MIN_SATURATION,
  HUE_MIN_VALUE,
  LUMA_WEIGHTS,
  SAT_BINS,
  SIG_H,
  SIG_W,
  SIGNATURE_VERSION,
  VAL_BINS,
} from "./measures.ts";
import { SIGNATURE_SCRIPT } from "./scripts/signatures.ts";
import {
  type FrameRateOptions,
  frameAt,
  frameDurationOf,
  midTime,
  sortedFrames,
} from "./timing.ts";

/**
 * The counts lie end to end in one array: hues at 0 to 15, saturations at 16 to 23, values at 24
 * to 39. A picture has 2304 pixels, so no count can overflow 16 bits.
 */
export interface Signature {
  /** 64 × 36 pixels, row by row. */
  luma: Uint8Array;
  /** Counts of 16 hues, 8 saturations and 16 values. */
  hsv: Uint16Array;
}

export interface SignatureSample extends Signature {
  /** The frame that the picture belongs to. */
  frame: number;
  /**
   * Differs from `frame` when the tolerance let a nearby picture serve.
   */
  asked: number;
}

export interface MissingFrame {
  /**
   * The frame asked for, as there is no picture to tell another.
   */
  frame: number;
  error: string;
}

export interface Signatures {
  ok: true;
  /** "num/den", in seconds. */
  frameDuration: string;
  /**
   * Sorted by frame, with no frame twice. An ask that landed on a frame already taken is in
   * neither this list nor `missing`.
   */
  samples: SignatureSample[];
  missing: MissingFrame[];
}

export interface FrameReadOptions extends FrameRateOptions {
  /** Any picture this near will do. */
  toleranceFrames?: number;
  signal?: StopSignal;
  /**
   * Called after each batch that was read. `done` counts asks, so missing and repeated frames are
   * included.
   */
  onProgress?: (done: number, total: number) => void;
  /**
   * Holds for each batch, not for the whole read. Zero counts as not given.
   */
  timeoutMs?: number;
}

/**
 * Bounds what is held at once: 240 pictures of 9216 bytes are about 2.2 MB.
 */
const SIG_BATCH = 240;
/** An hour at two a second. */
const MAX_SIGNATURE_FRAMES = 7200;
const PAGE_FRAMES = 300;
/**
 * Four bytes a pixel, 9216 in all. The output has no separators, so pictures are told apart by
 * this length alone.
 */
const PICTURE_BYTES = SIG_W * SIG_H * 4;
const MAX_ANSWER_BYTES = 4 * 1024 * 1024;

/**
 * Reduces each picture to its signature as readSmall hands it on, so the pixels of earlier batches
 * need not be kept.
 */
export async function sampleSignatures(
  file: string,
  frames: readonly number[],
  deps: FrameDeps,
  options: FrameReadOptions,
): Promise<Signatures | Refused> {
  const samples: SignatureSample[] = [];
  const wanted = sortedFrames(frames, MAX_SIGNATURE_FRAMES);
  const read = await readSmall(file, wanted, deps, options, ({ rgba, frame, asked }) => {
    samples.push({ frame, asked, ...signatureOf(rgba) });
  });
  if (!read.ok) return read;
  // Within a tolerance the frames found need not follow the order of the asks, so they are sorted
  // again.
  return { ...read, samples: samples.toSorted((a, b) => a.frame - b.frame) };
}

export interface SmallPicture {
  frame: number;
  asked: number;
  /**
   * A view into the buffer of its whole batch, so holding on to one picture keeps them all in
   * memory.
   */
  rgba: Uint8Array;
}

/** Reads each frame at 64 × 36 pixels, in batches, and hands each picture on once. */
export async function readSmall(
  file: string,
  frames: readonly number[],
  deps: FrameDeps,
  options: FrameReadOptions,
  take: (picture: SmallPicture) => void,
): Promise<Pick<Signatures, "ok" | "frameDuration" | "missing"> | Refused> {
  requireAbsolute(file);
  const fd = frameDurationOf(options);
  if (!fd) return NO_RATE;
  const missing: MissingFrame[] = [];
  // Shared by all batches, so that two asks on either side of a batch's edge can't deliver the
  // same frame twice.
  const seen = new Set<number>();
  for (let start = 0; start < frames.length; start += SIG_BATCH) {
    const batch = frames.slice(start, start + SIG_BATCH);
    const pictures = await readBatch(file, batch, deps, { ...options, fd });
    // Anything but an array is a refusal and ends the read. `take` may already have had pictures
    // from earlier batches, so the caller must drop those.
    if (!Array.isArray(pictures)) return pictures;
    for (const picture of pictures) {
      if ("error" in picture) missing.push(picture);
      else if (!seen.has(picture.frame)) {
        seen.add(picture.frame);
        take(picture);
      }
    }
    options.onProgress?.(start + batch.length, frames.length);
  }
  return { ok: true, frameDuration: rationalText(fd), missing };
}

/**
 * Asks for the middle of each frame, then matches three things by position: the frames asked, the
 * entries answered and the pictures in the output file.
 */
async function readBatch(
  file: string,
  frames: readonly number[],
  deps: FrameDeps,
  { fd, toleranceFrames = 0, signal, timeoutMs }: FrameReadOptions & { fd: Rational },
): Promise<(SmallPicture | MissingFrame)[] | Refused> {
  // A negative or fractional tolerance counts as 0, the exact frame.
  const tolerance = Number.isSafeInteger(toleranceFrames) ? Math.max(0, toleranceFrames) : 0;
  // Without a timeout given, a full batch of 240 frames gets 20 + 360 = 380 seconds, below the cap
  // of 600.
  const request = {
    kind: "signatures",
    file,
    script: SIGNATURE_SCRIPT,
    req: { w: SIG_W, h: SIG_H, frames: frames.map((frame) => midTime(frame, fd, tolerance)) },
    prefix: "ot-frames-",
    out: "signatures.rgba",
    timeout: timeoutMs || Math.min(600_000, 20_000 + 1500 * frames.length),
    maxBuffer: MAX_ANSWER_BYTES,
    signal,
  } as const;
  return decodeRun<(SmallPicture | MissingFrame)[] | Refused>(
    request,
    deps,
    async (answer, out) => {
      // Entries carry no frame number of their own, so one too few would assign pictures to the
      // wrong frames.
      if (!Array.isArray(answer) || answer.length !== frames.length)
        return { ok: false, why: "the media framework gave no pictures" };
      const good = answer.filter((entry) => entryError(entry) === null).length;
      // With no good entry there is nothing to read, so the file isn't opened and needn't exist.
      const bytes = good > 0 ? await readFile(out) : Buffer.alloc(0);
      // Failed entries have no bytes in the file: three asks with one failure must give exactly
      // 18,432.
      if (bytes.length !== good * PICTURE_BYTES)
        return { ok: false, why: "the pictures were cut short" };

      let at = 0;
      return frames.map((asked, i) => {
        const entry: unknown = answer[i];
        const error = entryError(entry);
        if (error !== null) return { frame: asked, error };
        // Moves on only for entries with a picture, which is why the error returns first. The step
        // is taken before the time is checked, so a picture without a usable time doesn't shift
        // those after it.
        const rgba = bytes.subarray(at, (at += PICTURE_BYTES));
        const frame = frameAt(Object(entry).at, fd, asked);
        return frame === null
          ? { frame: asked, error: "no time for that picture" }
          : { frame, asked, rgba };
      });
    },
  );
}

/**
 * Adds each pixel to one saturation bin and one value bin, and to a hue bin if it is colourful and
 * bright enough. The fourth byte is ignored.
 */
export function signatureOf(rgba: Uint8Array): Signature {
  const hsv = new Uint16Array(HSV_BINS);
  const count = (bin: number) => (hsv[bin] = (hsv[bin] ?? 0) + 1);
  for (let at = 0; at < rgba.length; at += 4) {
    const [red = 0, green = 0, blue = 0] = [rgba[at], rgba[at + 1], rgba[at + 2]];
    const strongest = Math.max(red, green, blue);
    const spread = strongest - Math.min(red, green, blue);
    // Black would divide 0 by 0, so it is given no saturation.
    const saturation = strongest > 0 ? spread / strongest : 0;
    const value = strongest / 255;
    // This also guards hueOf, which divides by `spread`: a grey pixel has a spread of 0, so the
    // least saturation must stay above 0.
    if (saturation >= HUE_MIN_SATURATION && value >= HUE_MIN_VALUE)
      count(binOf(hueOf(red, green, blue, spread), HUE_BINS));
    count(HUE_BINS + binOf(saturation, SAT_BINS));
    count(HUE_BINS + SAT_BINS + binOf(value, VAL_BINS));
  }
  return { luma: lumaOf(rgba), hsv };
}

/**
 * The result is stored in bytes, which wrap above 255, so the weights must not add up to more than
 * 1.
 */
export function lumaOf(rgba: Uint8Array): Uint8Array {
  const [red, green, blue] = LUMA_WEIGHTS;
  return Uint8Array.from({ length: rgba.length / 4 }, (_, pixel) => {
    const at = pixel * 4;
    const [r = 0, g = 0, b = 0] = [rgba[at], rgba[at + 1], rgba[at + 2]];
    return Math.round(red * r + green * g + blue * b);
  });
}

/** From 0 to below 1, where 0 is red and a third is green. */
function hueOf(red: number, green: number, blue: number, spread: number): number {
  const strongest = Math.max(red, green, blue);
  // With more blue than green this part is negative, and adding 1 wraps it round: magenta gives
  // -1/6, so 5/6.
  if (strongest === red) return ((green - blue) / spread / 6 + 1) % 1;
  return strongest === green
    ? (blue - red) / spread / 6 + 1 / 3
    : (red - green) / spread / 6 + 2 / 3;
}

/** Equal bins over 0 to 1. The last one takes 1 itself. */
function binOf(share: number, bins: number): number {
  return Math.min(bins - 1, Math.floor(share * bins));
}

/** The read as the video engine's facts. A page of 300 frames takes about a megabyte. */
export function packSignatures(result: Pick<Signatures, "frameDuration" | "samples">): object[] {
  const fd = frameDurationText(result.frameDuration);
  for (const { luma, hsv } of result.samples) {
    // Checked before anything is joined, since one wrong length would shift the later frames of
    // its page.
    if (luma.length !== SIG_W * SIG_H || hsv.length !== HSV_BINS)
      throw new RangeError("a signature has the wrong size");
  }
  // For 300 frames the luma is 691,200 bytes, or 921,600 as base64; the counts add 32,000.
  return pagesOf(result.samples, PAGE_FRAMES).map((page) => ({
    v: SIGNATURE_VERSION,
    fd,
    w: SIG_W,
    h: SIG_H,
    bins: [HUE_BINS, SAT_BINS, VAL_BINS],
    frames: page.map(({ frame }) => frame),
    luma: Buffer.concat(page.map(({ luma }) => luma)).toString("base64"),
    hsv: Buffer.concat(page.map(({ hsv }) => littleEndian(hsv))).toString("base64"),
  }));
}

/**
 * A Uint16Array keeps the machine's own byte order, so the counts are written out one by one to be
 * the same everywhere.
 */
function littleEndian(counts: Uint16Array): Buffer {
  const bytes = Buffer.alloc(counts.length * 2);
  for (const [i, count] of counts.entries()) bytes.writeUInt16LE(count, i * 2);
  return bytes;
}

/**
 * Parses the text and writes it anew, so the packed facts carry one form of it. Zero, negative or
 * unreadable durations throw.
 */
export function frameDurationText(frameDuration: string): string {
  const fd = rational(frameDuration);
  if (!fd || fd.num <= 0) throw new TypeError("the frame duration is needed");
  return rationalText(fd);
}

/**
 * Keeps the order and gives no pages for an empty list; 301 items at 300 a page give two pages,
 * the last with one item. `size` must be above 0.
 */
export function pagesOf<T>(items: readonly T[], size: number): T[][] {
  const count = Math.ceil(items.length / size);
  return Array.from({ length: count }, (_, page) => items.slice(page * size, (page + 1) * size));
}
