/**
 * NAME     render-qc: measures a finished movie with the system's own media tools
 * PURPOSE  The finished edit is reviewed by its own picture and sound, on this computer.
 * SCOPE    renderQc for the engine's review. probeRender and renderWindows alone, for the editor's own steps.
 * NOTES    It only reads the movie. Its sound is decoded into a private folder, which is removed.
 */
import { mkdtemp, open, rm } from "node:fs/promises";
import { tmpdir as systemTmpdir } from "node:os";
import { isAbsolute, join } from "node:path";
import { packLuma, planSignatureFrames, sampleLuma } from "#main/editing/frames/index.ts";
import { rational } from "#main/editing/fcp/media-time.ts";
import { probeMedia, type ProbeFacts } from "#main/jobs/listener/media-probe.ts";
import { wavDataOf } from "#main/jobs/listener/wav.ts";
import type { Platform, Runner } from "#main/platform/types.ts";
import { errorCode, errorMessage } from "#main/shared/errors.ts";

export const RATE = 48_000;
const CHANNELS = 2;
export const WINDOW_S = 60;
const QC_V = 1;
export const MAX_MOVIE_S = 4 * 3600;
const TOOL_MS = 10 * 60_000;
const MAX_WHY = 120;

/** A view of the movie's sound: left, right, left, right. */
export interface SoundWindow {
  key: string;
  index: number;
  offset_s: number;
  pcm: Int16Array;
  channels: number;
  sampleRate: number;
}
export interface QcDeps {
  platform: Pick<Platform, "id" | "apps" | "video">;
  run?: Runner;
  tmpdir?: string;
}
export type ProbedRender =
  | { ok: true; probe: ProbeFacts }
  | { ok: false; why: string; probe?: ProbeFacts };
export type RenderWindows =
  | { ok: true; windows: SoundWindow[]; seconds: number }
  | { ok: false; why: string };

/** A part that can't be read is named in `gaps`, and the rest still comes back. */
export interface RenderMeasures {
  ok: true;
  v: number;
  key: string;
  probe: ProbeFacts;
  windows: SoundWindow[] | null;
  /** The brightness of its pictures, in pages. */
  luma: object[] | null;
  gaps: { part: "audio" | "luma"; why: string }[];
}

/** "render-r2" for the second version of an edit. */
export function windowKey(revision: unknown): string | null {
  const isVersion = Number.isInteger(revision) && Number(revision) >= 1 && Number(revision) <= 9999;
  return isVersion ? `render-r${String(revision)}` : null;
}

export async function probeRender(file: unknown, { platform, run }: QcDeps): Promise<ProbedRender> {
  if (typeof file !== "string" || !isAbsolute(file)) return { ok: false, why: "no-file" };
  let probe: ProbeFacts;
  try {
    probe = await probeMedia(file, { platform, ...(run && { run }) });
  } catch (error) {
    return { ok: false, why: errorMessage(error).slice(0, MAX_WHY) || "unreadable" };
  }
  if (!((probe.duration_s ?? 0) > 0)) return { ok: false, why: "no-duration", probe };
  return rational(probe.fps) ? { ok: true, probe } : { ok: false, why: "no-rate", probe };
}

export function splitWindows(
  pcm: Int16Array,
  key: string,
  { sampleRate = RATE, channels = CHANNELS, seconds = WINDOW_S } = {},
): SoundWindow[] {
  const whole = pcm.length - (pcm.length % channels);
  const size = seconds * sampleRate * channels;
  return Array.from({ length: Math.ceil(whole / size) }, (_, index) => ({
    key,
    index,
    offset_s: (index * size) / channels / sampleRate,
    pcm: pcm.subarray(index * size, Math.min(whole, (index + 1) * size)),
    channels,
    sampleRate,
  }));
}

/** One channel is doubled. */
export function stereoOf(bytes: Uint8Array, channels: number): Int16Array {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const frames = Math.floor(bytes.length / (2 * channels));
  const stereo = new Int16Array(frames * CHANNELS);
  for (let frame = 0; frame < frames; frame += 1) {
    const at = frame * 2 * channels;
    const left = view.getInt16(at, true);
    stereo[frame * 2] = left;
    stereo[frame * 2 + 1] = channels > 1 ? view.getInt16(at + 2, true) : left;
  }
  return stereo;
}

export async function renderWindows(
  file: string,
  revision: number,
  { platform, run, tmpdir = systemTmpdir() }: QcDeps,
  { channels, signal }: { channels?: number | null; signal?: AbortSignal } = {},
): Promise<RenderWindows> {
  const key = windowKey(revision);
  if (!key) return { ok: false, why: "bad-revision" };
  if (!isAbsolute(file)) return { ok: false, why: "no-file" };
  const folder = await mkdtemp(join(tmpdir, "ot-render-qc-"));
  const [m4a, wav] = [join(folder, "render.m4a"), join(folder, "render.wav")];
  const options = { timeout: TOOL_MS, ...(signal && { signal }), ...(run && { run }) };
  const decode = async (mix: readonly string[]) => {
    const format = ["-f", "WAVE", "-d", `LEI16@${RATE}`];
    await platform.apps.tool("afconvert", [...format, ...mix, m4a, wav], options);
    return readStereo(wav);
  };
  try {
    const preset = ["--preset", "PresetAppleM4A"];
    const source = ["--source", file, ...preset, "--output", m4a, "--replace"];
    await platform.apps.tool("avconvert", source, options);
    const mixDown = ["-c", "2", "--mix"];
    // More channels would make a file that is too large to read.
    let sound = await decode((channels ?? 0) > CHANNELS ? mixDown : []);
    if (sound.channels > CHANNELS) sound = await decode(mixDown);
    const { samples } = sound;
    if (sound.sampleRate !== RATE || !samples) return { ok: false, why: "wrong-format" };
    const seconds = samples.length / CHANNELS / RATE;
    if (seconds > MAX_MOVIE_S) return { ok: false, why: "too-long" };
    if (samples.length === 0) return { ok: false, why: "no-sound" };
    return { ok: true, windows: splitWindows(samples, key), seconds };
  } catch (error) {
    if (signal?.aborted) return { ok: false, why: "stopped" };
    return { ok: false, why: errorCode(error) === "ENOENT" ? "no-converter" : "undecodable" };
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/** A steady rate, and every frame near a cut. Throws with a sentence for a movie that it can't plan. */
export function lumaFrames(
  { fps, duration_s: length }: ProbeFacts,
  cuts: readonly number[] = [],
): number[] {
  return planSignatureFrames({ rate: fps, cuts, ...(length !== null && { duration_s: length }) });
}

/** `cuts`: the first frame after each cut of the timeline. */
export async function renderQc(
  file: string,
  { revision, cuts, signal }: { revision: number; cuts?: readonly number[]; signal?: AbortSignal },
  deps: QcDeps,
): Promise<RenderMeasures | { ok: false; why: string; probe?: ProbeFacts | null }> {
  const key = windowKey(revision);
  if (!key) return { ok: false, why: "bad-revision" };
  const probed = await probeRender(file, deps);
  if (!probed.ok) return { ok: false, why: probed.why, probe: probed.probe ?? null };
  const { probe } = probed;
  if ((probe.duration_s ?? 0) > MAX_MOVIE_S) return { ok: false, why: "too-long", probe };

  const measures: RenderMeasures = {
    ok: true,
    v: QC_V,
    key,
    probe,
    windows: null,
    luma: null,
    gaps: [],
  };
  const options = signal ? { signal } : {};
  const channels = probe.audio_channels ?? null;
  const sound = probe.audio_tracks
    ? await renderWindows(file, revision, deps, { channels, ...options })
    : { ok: false as const, why: "no-sound" };
  if (sound.ok) measures.windows = sound.windows;
  else measures.gaps.push({ part: "audio", why: sound.why });
  if (signal?.aborted) return { ok: false, why: "stopped", probe };

  try {
    const read = await sampleLuma(file, lumaFrames(probe, cuts), deps, {
      rate: probe.fps,
      ...options,
    });
    if (read.ok) measures.luma = packLuma(read);
    else measures.gaps.push({ part: "luma", why: read.why });
  } catch (error) {
    measures.gaps.push({ part: "luma", why: errorMessage(error).slice(0, MAX_WHY) });
  }
  return measures;
}

const PIECE_BYTES = 4 * 1024 * 1024;

/** In small pieces, which keep the app responsive and have no limit. Null for more than two channels. */
async function readStereo(
  wav: string,
): Promise<{ sampleRate: number; channels: number; samples: Int16Array | null }> {
  const file = await open(wav);
  try {
    const { offset, length, sampleRate, channels } = wavDataOf(file.fd);
    if (channels < 1 || channels > CHANNELS) return { sampleRate, channels, samples: null };
    const frame = 2 * channels;
    const whole = length - (length % frame);
    const samples = new Int16Array((whole / frame) * CHANNELS);
    const piece = Buffer.alloc(Math.min(whole, PIECE_BYTES));
    let at = 0;
    while (at < whole) {
      const wanted = Math.min(piece.length, whole - at);
      const { bytesRead } = await file.read(piece, 0, wanted - (wanted % frame), offset + at);
      const got = bytesRead - (bytesRead % frame);
      if (got === 0) throw new Error("the WAV ends early");
      samples.set(stereoOf(piece.subarray(0, got), channels), (at / frame) * CHANNELS);
      at += got;
    }
    return { sampleRate, channels, samples };
  } finally {
    await file.close();
  }
}
