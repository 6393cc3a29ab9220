/**
 * NAME     quality-read: reads small grey pictures of a clip
 * PURPOSE  Motion, exposure and sharpness are measured in them, for every second of a story's clips.
 * SCOPE    sampleQuality for a whole clip, sampleExactLuma for single frames near a cut
 */
import { readFile } from "node:fs/promises";
import { isAbsolute } from "node:path";
import { type Rational, rationalText } from "../fcp/media-time.ts";
import {
  decodeRun,
  entryError,
  type FrameDeps,
  NO_RATE,
  type Refused,
  requireAbsolute,
  STOPPED,
  type StopSignal,
} from "./decode-run.ts";
import { QUALITY_SCRIPT } from "./scripts/quality.ts";
import {
  type AskedTime,
  type FrameRateOptions,
  frameAt,
  frameDurationOf,
  midTime,
  reportedTime,
  sortedFrames,
} from "./timing.ts";

export const Q_W = 128;
export const Q_H = 72;
export const Q_CW = 256;
export const Q_CH = 144;
/**
 * Half the step between two pairs: the decoder may take a frame near the asked time, yet the
 * ranges of neighbouring pairs only touch.
 */
const Q_TOLERANCE_S = 0.25;
const Q_PAIR_RATE = 2;
const Q_CROP_RATE = 1;
/** A batch's pictures take at most 9 MB. */
export const Q_BATCH = 240;
/** The longest recording of one read, in seconds. All its pictures together take about 530 MB. */
export const Q_MAX_LENGTH_S = 2 * 60 * 60;
const MAX_EXACT = 256;
const MAX_ANSWER_BYTES = 4 * 1024 * 1024;
/** The centre crop is cut from a picture of this size. */
const CROP_DECODE = [1280, 1280];
/**
 * The larger of the two slacks counts: half a second up to a clip of 50 s, one percent beyond
 * that.
 */
const PROXY_SLACK_S = 0.5;
const PROXY_SLACK_SHARE = 0.01;

/** A pair of neighbouring frames, a centre crop, or an exact frame. */
type ItemKind = "p" | "c" | "e";
/**
 * Bytes that the script appends for one item, at one byte per pixel: 18,432 for a pair, 36,864 for
 * a crop and 9,216 for an exact frame. The file holds no separators, so these sizes alone tell
 * where a picture begins.
 */
const ITEM_BYTES = { p: 2 * Q_W * Q_H, c: Q_CW * Q_CH, e: Q_W * Q_H } as const;

export interface ProxySource extends FrameRateOptions {
  file: string;
  duration_s?: number | null;
}

export interface QualityClip extends ProxySource {
  /** A low-resolution copy of the clip. */
  proxy?: ProxySource | null;
}

/**
 * The file to read, with the frame duration and length that belong to that file. `fd` is null when
 * the clip itself is chosen and its rate is unknown.
 */
export interface QualitySource {
  file: string;
  fd: Rational | null;
  duration_s: number | null;
  proxy: boolean;
  why: string;
}

/** The clip's small copy when it surely shows the same, else the clip itself. */
export function chooseQualitySource(clip: QualityClip): QualitySource {
  const { file, proxy, duration_s = null } = clip;
  const own = (why: string): QualitySource => {
    return { file, fd: frameDurationOf(clip), duration_s, proxy: false, why };
  };
  if (!proxy || !isAbsolute(proxy.file)) return own("no proxy");
  const fd = frameDurationOf(proxy);
  if (!fd) return own("the proxy's frame rate is unknown");
  const [length, proxyLength] = [duration_s ?? 0, proxy.duration_s ?? 0];
  // Written as a negated comparison so that NaN counts as unknown too, just like zero and a
  // missing length.
  if (!(length > 0) || !(proxyLength > 0)) return own("a length is unknown");
  if (!isProxyLength(proxyLength, length)) return own("the proxy's length does not match");
  // The copy's own rate and length go along, because times are planned in the file that is read,
  // and the copy may end earlier than the clip.
  return { file: proxy.file, fd, duration_s: proxyLength, proxy: true, why: "proxy" };
}

/** A copy may end a little earlier or later than its clip. Lengths are in seconds. */
export function isProxyLength(proxyLength: number, length: number): boolean {
  // The share is taken of the clip's length, so the order of the arguments matters.
  return Math.abs(proxyLength - length) <= Math.max(PROXY_SLACK_S, PROXY_SLACK_SHARE * length);
}

/** Times are in seconds. */
export function planQualityItems(
  duration_s: number,
  { num, den }: Rational,
): [kind: "p" | "c", t: number][] {
  if (!(duration_s > 0)) throw new RangeError("the recording's length is needed");
  // With 3 s at 25 frames a second, the last start is 2.92 s. That gives pairs at 0, 0.5 and on to
  // 2.5 s, and crops at 0, 1 and 2 s.
  const last = duration_s - (2 * num) / den; // a pair needs its next frame
  // This also stops an infinite length, with which the loop below would never end.
  if (last > Q_MAX_LENGTH_S) throw new RangeError("the recording is too long for one quality read");
  const items: [kind: "p" | "c", t: number][] = [];
  for (let k = 0; k / Q_PAIR_RATE <= last; k++) {
    const t = k / Q_PAIR_RATE;
    items.push(["p", t]);
    if (Number.isInteger(t * Q_CROP_RATE)) items.push(["c", t]);
  }
  // A recording shorter than two frames still yields one picture, since a crop needs no next
  // frame.
  return items.length > 0 ? items : [["c", 0]];
}

export interface QualityPair {
  /** When the decoded picture begins, in seconds. */
  t: number;
  /**
   * The planned time. `t` can differ from it by the tolerance and by rounding to the time scale.
   */
  asked: number;
  a: Uint8Array;
  /** The frame after it. */
  b: Uint8Array;
}

export interface QualityCrop {
  t: number;
  asked: number;
  crop: Uint8Array;
}

export interface QualitySamples {
  ok: true;
  frameDuration: string;
  fd: Rational;
  w: number;
  h: number;
  cw: number;
  ch: number;
  duration_s: number;
  pairs: QualityPair[];
  crops: QualityCrop[];
  /**
   * No picture means no decoded time, so `t` is the planned time here.
   */
  missing: { kind: "pair" | "crop"; t: number; error: string }[];
}

export interface QualityReadOptions extends FrameRateOptions {
  signal?: StopSignal;
  onProgress?: (done: number, total: number) => void;
  timeoutMs?: number;
}

/**
 * Plans the items, lets runQualityItems decode them in batches, and sorts each picture into pairs,
 * crops or missing. An unknown rate or length is answered as a refusal, but a recording that is
 * too long throws from planQualityItems.
 */
export async function sampleQuality(
  file: string,
  deps: FrameDeps,
  options: QualityReadOptions & { duration_s?: number | null },
): Promise<QualitySamples | Refused> {
  requireAbsolute(file);
  const fd = frameDurationOf(options);
  if (!fd) return NO_RATE;
  const { duration_s } = options;
  if (!duration_s || !(duration_s > 0)) return { ok: false, why: "the length is unknown" };

  // Times are whole numbers of 1/den seconds. With a frame duration of 1/25, the tolerance of 6.25
  // becomes 6, and an asked 0.5 s becomes 13/25.
  const tolerance = Math.round(Q_TOLERANCE_S * fd.den);
  const items = planQualityItems(duration_s, fd).map(([kind, asked]): QualityItem => {
    return { kind, asked, time: [Math.round(asked * fd.den), fd.den, tolerance] };
  });
  const size = { w: Q_W, h: Q_H, cw: Q_CW, ch: Q_CH };
  const samples: QualitySamples = {
    ok: true,
    frameDuration: rationalText(fd),
    fd,
    ...size,
    duration_s,
    pairs: [],
    crops: [],
    missing: [],
  };
  const read = await runQualityItems(file, items, deps, { ...options, fd }, (item, picture) => {
    const { kind, asked } = item;
    // A picture without a usable time cannot be placed in the recording, so it counts as missing
    // although its bytes arrived.
    const time = "error" in picture ? null : reportedTime(picture.at);
    if ("error" in picture || !time) {
      const error = "error" in picture ? picture.error : "no time for that picture";
      samples.missing.push({ kind: kind === "p" ? "pair" : "crop", t: asked, error });
      return;
    }
    const { bytes } = picture;
    const t = time.value / time.timescale;
    if (kind === "c") samples.crops.push({ t, asked, crop: bytes });
    else {
      // The script appends both frames of a pair as one block: the first 9,216 bytes are the
      // frame, the rest its successor. Both are views of the same memory.
      const [a, b] = [bytes.subarray(0, ITEM_BYTES.e), bytes.subarray(ITEM_BYTES.e)];
      samples.pairs.push({ t, asked, a, b });
    }
  });
  // If a later batch is refused, the pictures gathered before it are dropped with it.
  return read.ok ? samples : read;
}

export interface ExactFrames {
  ok: true;
  frameDuration: string;
  w: number;
  h: number;
  frames: { frame: number; luma: Uint8Array }[];
  missing: { frame: number; error: string }[];
}

/** Reads frames on the recording's own grid, each exactly or not at all. */
export async function sampleExactLuma(
  file: string,
  frames: readonly number[],
  deps: FrameDeps,
  options: QualityReadOptions,
): Promise<ExactFrames | Refused> {
  requireAbsolute(file);
  const fd = frameDurationOf(options);
  if (!fd) return NO_RATE;
  const items = sortedFrames(frames, MAX_EXACT).map((frame): QualityItem => {
    return { kind: "e", asked: frame, time: midTime(frame, fd) };
  });
  const found: ExactFrames["frames"] = [];
  const missing: ExactFrames["missing"] = [];
  const read = await runQualityItems(file, items, deps, { ...options, fd }, (item, picture) => {
    const { asked: frame } = item;
    // The decoded picture's own time is turned back into a frame number. A neighbour is reported
    // as missing, because near a cut it could belong to the other shot.
    if ("error" in picture) missing.push({ frame, error: picture.error });
    else if (frameAt(picture.at, fd, frame) === frame) found.push({ frame, luma: picture.bytes });
    else missing.push({ frame, error: "another frame was decoded" });
  });
  const frameDuration = rationalText(fd);
  return read.ok ? { ok: true, frameDuration, w: Q_W, h: Q_H, frames: found, missing } : read;
}

interface QualityItem {
  kind: ItemKind;
  /** Seconds, or the frame of an exact item. */
  asked: number;
  time: AskedTime;
}

/**
 * `at` comes straight from the script's JSON, hence unknown: the callers turn it into a time or a
 * frame themselves.
 */
type ItemPicture = { at: unknown; bytes: Buffer } | { error: string };

/** Hands on each item once, in order. A stop takes effect between batches. */
async function runQualityItems(
  file: string,
  items: readonly QualityItem[],
  deps: FrameDeps,
  { fd, signal, onProgress, timeoutMs }: QualityReadOptions & { fd: Rational },
  take: (item: QualityItem, picture: ItemPicture) => void,
): Promise<{ ok: true } | Refused> {
  for (let start = 0; start < items.length; start += Q_BATCH) {
    if (signal?.aborted) return STOPPED;
    const batch = items.slice(start, start + Q_BATCH);
    // Without a timeout of the caller's, or with 0, a full batch of 240 items gets 20 + 360 = 380
    // seconds.
    const request = {
      kind: "quality",
      file,
      script: QUALITY_SCRIPT,
      req: {
        w: Q_W,
        h: Q_H,
        cw: Q_CW,
        ch: Q_CH,
        cropDecode: CROP_DECODE,
        items: batch.map(({ kind, time }) => ({ k: kind, t: time, fd: [fd.num, fd.den] })),
      },
      prefix: "ot-quality-",
      out: "quality.grey",
      timeout: timeoutMs || Math.min(600_000, 20_000 + 1500 * batch.length),
      maxBuffer: MAX_ANSWER_BYTES,
      signal: undefined,
    } as const;
    const read = await decodeRun<{ ok: true } | Refused>(request, deps, async (answer, out) => {
      // Answers are matched to items by position alone, so a list of another length cannot be
      // used.
      if (!Array.isArray(answer) || answer.length !== batch.length)
        return { ok: false, why: "the media framework gave no pictures" };
      const errors = answer.map(entryError);
      // The script appends an item's bytes only once all its pictures are drawn, so a failed item
      // takes no room, not even half a pair.
      const sizes = batch.map(({ kind }, i) => (errors[i] === null ? ITEM_BYTES[kind] : 0));
      const total = sizes.reduce<number>((sum, size) => sum + size, 0);
      const bytes = total > 0 ? await readFile(out) : Buffer.alloc(0);
      // One failed item leaves the others usable, but a wrong total refuses the whole batch: every
      // picture behind a gap would be cut at the wrong place.
      if (bytes.length !== total) return { ok: false, why: "the pictures were cut short" };
      // Pair, failed crop, pair: the sizes are 18,432, 0 and 18,432, so the second pair starts at
      // 18,432. Each picture is copied out, so keeping one does not keep the whole batch in
      // memory.
      let at = 0;
      for (const [i, item] of batch.entries()) {
        const error = errors[i] ?? null;
        if (error !== null) take(item, { error });
        else
          take(item, {
            at: Object(answer[i]).at,
            bytes: Buffer.from(bytes.subarray(at, at + (sizes[i] ?? 0))),
          });
        at += sizes[i] ?? 0;
      }
      return { ok: true };
    });
    if (!read.ok) return read;
    // Counts failed items as done too. 500 items report 240, 480 and 500.
    onProgress?.(start + batch.length, items.length);
  }
  return { ok: true };
}
