/**
 * NAME     media-probe: reads what the system's media framework says of a file
 * PURPOSE  One answer serves the plan, the render checks and the story's clips.
 * SCOPE    probeMedia, probeMediaDetail, and the pure readers of the answer
 * NOTES    A field that the answer doesn't say is null, never a guess.
 */
import type { Platform, Runner } from "#main/platform/types.ts";
import { isRecord, parseRecord, type UnknownRecord } from "#main/shared/values.ts";
import { QUICKTIME_PREFIX } from "#page/lib/common/movie-keys.ts";
import { type FrameLength, frameRateOf } from "./frame-rate.ts";
import { MEDIA_PROBE } from "./probe-script.ts";

/**
 * Sides, sample rate and channel count go through sizeOf, so a 0 there becomes null. The track
 * counts go through countOf and keep their 0.
 */
export interface ProbeFacts {
  duration_s: number | null;
  /** "num/den" */
  fps: string | null;
  /** The picture as shown. */
  width: number | null;
  height: number | null;
  /** The stored picture is turned a quarter. */
  rotated: boolean;
  /**
   * 0 says that the file has no sound and null that the answer doesn't say. probeRecording and
   * probeSound reject over 0 but not over null.
   */
  audio_tracks: number | null;
  video_tracks: number | null;
  audio_rate: number | null;
  audio_channels: number | null;
}

/**
 * Flags are true, false or null. A null is "unknown" and must not be read as false.
 */
export interface ProbeDetail {
  color: {
    primaries: string | null;
    transfer: string | null;
    matrix: string | null;
    log: string | null;
    bits: number | null;
    alt_transfer: string | null;
    full_range: boolean | null;
  } | null;
  hdr: boolean | null;
  protected: boolean | null;
  codec: string | null;
  /** 0, 90, 180 or 270. */
  rotation: number | null;
  meta: Record<string, string | number | null>;
}

export interface ProbeDeps {
  platform: Pick<Platform, "id" | "apps" | "video">;
  run?: Runner;
}

const TIMEOUT_MS = 60_000;
const MAX_TEXT = 200;
/**
 * Pairs past this count are dropped by metaOf before they are looked at.
 */
const MAX_META = 64;

/** Rejects with the probe's reason. */
export async function probeMedia(file: string, deps: ProbeDeps): Promise<ProbeFacts> {
  return (await probeMediaDetail(file, deps)).media;
}

/**
 * Runs the script once and reads its output twice, so media and detail always describe the same
 * answer. probeMedia calls this, too, and drops the detail.
 */
export async function probeMediaDetail(
  file: string,
  { platform, run }: ProbeDeps,
): Promise<{ media: ProbeFacts; detail: ProbeDetail }> {
  // The run key is left out, not set to undefined, when the caller gives no runner.
  const options = { script: MEDIA_PROBE, timeout: TIMEOUT_MS, ...(run && { run }) };
  const answer = await platform.video.decode("probe", { file }, options);
  if (!answer.ok) throw new Error(answer.detail ?? answer.reason);
  const media = parseMediaProbe(answer.stdout);
  const detail = parseMediaDetail(answer.stdout);
  // Both readers return null when the output doesn't parse as a record, even though the call
  // itself succeeded.
  if (!media || !detail) throw new Error("the media framework gave no answer");
  return { media, detail };
}

export function parseMediaProbe(text: string): ProbeFacts | null {
  const answer = parseRecord(text.trim());
  if (!answer) return null;
  // Either figure is enough for a rate. A missing nominal rate is handed on as 0 beside the
  // shortest frame, and with neither of them fps is null.
  const shortest = frameLengthOf(answer["frameDuration"]);
  const nominal = numberOf(answer["fps"]);
  return {
    duration_s: secondsOf(answer["duration"]),
    fps: nominal !== null || shortest ? frameRateOf(nominal ?? 0, shortest) : null,
    ...pictureOf(answer),
    audio_tracks: countOf(answer["audioTracks"]),
    video_tracks: countOf(answer["videoTracks"]),
    audio_rate: sizeOf(answer["audioRate"]),
    audio_channels: sizeOf(answer["audioChannels"]),
  };
}

export function parseMediaDetail(text: string): ProbeDetail | null {
  const answer = parseRecord(text.trim());
  if (!answer) return null;
  // Kept only as exactly four printable ASCII characters, such as "avc1". A code with control
  // bytes in it becomes null.
  const codec = textOf(answer["codec"]);
  return {
    color: colourOf(answer["color"]),
    hdr: flagOf(answer["hdr"]),
    protected: flagOf(answer["protected"]),
    codec: codec && /^[\x20-\x7E]{4}$/.test(codec) ? codec : null,
    rotation: rotationOf(answer["transform"]),
    meta: metaOf(answer["meta"]),
  };
}

/**
 * Accepts numeric strings because the script sends a time's value as a string. The empty string is
 * ruled out first, since Number("") is 0 and would pass as a real figure.
 */
function numberOf(value: unknown): number | null {
  const isGiven = typeof value === "number" || (typeof value === "string" && value !== "");
  return isGiven && Number.isFinite(Number(value)) ? Number(value) : null;
}

/**
 * A negative count becomes null, and 0 stays 0.
 */
function countOf(value: unknown): number | null {
  const count = numberOf(value);
  return count !== null && count >= 0 ? Math.round(count) : null;
}

const sizeOf = (value: unknown): number | null => countOf(value) || null;
const flagOf = (value: unknown): boolean | null => (typeof value === "boolean" ? value : null);

function textOf(value: unknown): string | null {
  return typeof value === "string" && value.trim() ? value.trim().slice(0, MAX_TEXT) : null;
}

/** Returns the seconds of a time given as value, timescale and flags. */
function secondsOf(time: unknown): number | null {
  // ["90000", 600, 1] is 90000 / 600 = 150 seconds. The result is rounded to microseconds, and a
  // length of zero or less becomes null.
  const { value, timescale } = frameLengthOf(time) ?? {};
  if (!value || !timescale) return null;
  const seconds = Math.round((value / timescale) * 1e6) / 1e6;
  return seconds > 0 ? seconds : null;
}

function frameLengthOf(time: unknown): FrameLength | null {
  if (!Array.isArray(time)) return null;
  const [value, timescale] = [numberOf(time[0]), numberOf(time[1])];
  // A timescale of 0 is refused because secondsOf divides by it. A value of 0 passes here, and
  // secondsOf turns it into null.
  return value !== null && timescale ? { value, timescale } : null;
}

/**
 * Prefers the size the script has already put through the transform, and falls back on the stored
 * sides. For 1920x1080 with the transform [0, 1, -1, 0], display is [-1080, 1920], which gives
 * 1080x1920 and rotated.
 */
function pictureOf(answer: UnknownRecord): Pick<ProbeFacts, "width" | "height" | "rotated"> {
  const [width, height] = [sizeOf(answer["width"]), sizeOf(answer["height"])];
  const transform = numbersOf(answer["transform"]);
  const [a = 1, b = 0, , d = 1] = transform ?? [];
  // A quarter turn either way has a and d near 0 and b near 1 or -1. Without a transform the
  // defaults describe an upright picture.
  const isTurned = Math.abs(a) < 0.01 && Math.abs(d) < 0.01 && Math.abs(Math.abs(b) - 1) < 0.01;
  const [shownWidth = 0, shownHeight = 0] = (numbersOf(answer["display"]) ?? []).map((side) =>
    Math.round(Math.abs(side)),
  );
  if (width && height && shownWidth > 0 && shownHeight > 0) {
    // Equal sides can't show a swap, so for a square picture only the transform decides.
    const isSwapped = shownWidth === height && shownHeight === width && width !== height;
    return { width: shownWidth, height: shownHeight, rotated: isSwapped || isTurned };
  }
  // Without a usable display size, the turn itself tells whether the stored sides must be swapped.
  return isTurned
    ? { width: height, height: width, rotated: true }
    : { width, height, rotated: false };
}

function numbersOf(list: unknown): number[] | null {
  if (!Array.isArray(list)) return null;
  const numbers = list.map(numberOf);
  // One unreadable entry voids the whole list, because the callers take the entries by position.
  return numbers.every((value) => value !== null) ? numbers : null;
}

function rotationOf(transform: unknown): number | null {
  const numbers = numbersOf(transform);
  const [a = 1, b = 0] = numbers ?? [];
  if (!numbers || numbers.length < 4) return null;
  // The angle is rounded to the nearest quarter turn. [0, -1, 1, 0] gives atan2(-1, 0), which is
  // -90, and adding 360 before the remainder makes it 270.
  const turn = Math.round(Math.atan2(b, a) / (Math.PI / 2)) * 90;
  return (turn + 360) % 360;
}

function colourOf(color: unknown): ProbeDetail["color"] {
  if (!isRecord(color)) return null;
  // Only a whole number from 1 to 16 counts as a bit depth; anything else becomes null.
  const bits = numberOf(color["bits"]);
  return {
    primaries: textOf(color["primaries"]),
    transfer: textOf(color["transfer"]),
    matrix: textOf(color["matrix"]),
    log: textOf(color["log"]),
    bits: bits !== null && Number.isInteger(bits) && bits >= 1 && bits <= 16 ? bits : null,
    alt_transfer: textOf(color["alt"]),
    full_range: flagOf(color["full"]),
  };
}

/** The first item under a key wins. */
function metaOf(meta: unknown): ProbeDetail["meta"] {
  const found = new Map<string, string | number | null>();
  for (const pair of Array.isArray(meta) ? meta.slice(0, MAX_META) : []) {
    // An entry that is no pair yields an undefined name and is skipped by the next check.
    const [name, value]: unknown[] = Array.isArray(pair) ? pair : [];
    if (typeof name !== "string") continue;
    // The script's own QuickTime items lose their prefix here, while its "common." items keep
    // theirs, so the two kinds stay apart.
    const key = name.startsWith(QUICKTIME_PREFIX) ? name.slice(QUICKTIME_PREFIX.length) : name;
    // The key counts as taken even when its first value was unreadable and stored as null. A later
    // pair with the same key doesn't fill it in.
    if (!found.has(key))
      found.set(key, typeof value === "number" && Number.isFinite(value) ? value : textOf(value));
  }
  return Object.fromEntries(found);
}
