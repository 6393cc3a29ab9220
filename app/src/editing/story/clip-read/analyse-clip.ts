/**
 * NAME     analyse-clip: measures one clip's picture and sound
 * PURPOSE  Everything that the video engine learns of a clip beyond its facts.
 * SCOPE    defaultAnalyseClip reads the clip. analyseSampled, from what was read, is pure.
 */
import type { Platform, Runner } from "#main/platform/types.ts";
import {
  chooseQualitySource,
  Q_MAX_LENGTH_S,
  type QualitySamples,
  type Refused,
  sampleQuality,
  type StopSignal,
} from "../../frames/index.ts";
import { type Gyro, qualityTrack } from "../../analysis/quality.ts";
import { dHash, peakPairHashes } from "../../analysis/signatures.ts";
import { analyseSound, type DecodedSound, decodeSound } from "../../analysis/sound/index.ts";
import { type ClipSummary, packClipSummary } from "../../analysis/summary.ts";
import { rationalText } from "../../fcp/media-time.ts";
import type { ReaderClip } from "./messages.ts";

export interface ClipAnalysis {
  ok: true;
  /** Whether the picture was read from the clip's small copy, and why or why not. */
  source: { proxy: boolean; why: string } | null;
  summary: ClipSummary;
  track: ClipTrack;
}

/** The measured series in full, as plain lists. */
export interface ClipTrack {
  quality: object | null;
  sound: object | null;
  /** One a second. */
  dhash: string[];
}

export interface AnalyseContext {
  platform: Pick<Platform, "id" | "apps" | "video">;
  run: Runner;
  signal: StopSignal;
  /** Where temporary folders are made. */
  tmpdir: string;
}

export async function defaultAnalyseClip(
  clip: ReaderClip,
  context: AnalyseContext,
): Promise<ClipAnalysis | Refused> {
  if (context.platform.id !== "mac") return { ok: false, why: "the clip read runs on macOS only" };
  const chosen = chooseQualitySource(clip);
  let read = await readPictures(chosen, context);
  let { proxy, why } = chosen;
  if (!read.ok && proxy && !context.signal.aborted) {
    // Not every framework opens a camera's own small copies.
    const own = chooseQualitySource({ ...clip, proxy: null });
    read = await readPictures(own, context);
    [proxy, why] = [false, "the proxy could not be read"];
  }
  if (!read.ok) return read;
  const sound = await decodeSound(clip.file, context);
  const analysis = analyseSampled(clip.id, read, sound.ok ? sound : null, { gyro: clip.gyro });
  return { ok: true, source: { proxy, why }, ...analysis };
}

/** The picture of a very long clip is measured from its start, for as long as one read can. */
async function readPictures(
  { file, fd, duration_s }: ReturnType<typeof chooseQualitySource>,
  context: AnalyseContext,
): Promise<QualitySamples | Refused> {
  if (!fd) return { ok: false, why: "the frame rate is unknown" };
  const { signal } = context;
  return sampleQuality(file, context, {
    frameDuration: rationalText(fd),
    duration_s: duration_s && Math.min(duration_s, Q_MAX_LENGTH_S),
    signal,
  });
}

export function analyseSampled(
  id: string,
  sampled: QualitySamples | null,
  sound: Omit<DecodedSound, "ok" | "rate"> | null,
  { gyro }: { gyro?: Gyro | null | undefined } = {},
): Pick<ClipAnalysis, "summary" | "track"> {
  const quality = sampled && qualityTrack({ ...sampled, gyro: gyro ?? null });
  const heard = sound && analyseSound(sound);
  const { crops = [], cw = 0, ch = 0 } = sampled ?? {};
  const dhash = crops.toSorted((a, b) => a.t - b.t).map(({ crop }) => dHash(crop, cw, ch));
  const peaks = sound ? peakPairHashes(sound.mono) : [];
  const summary = packClipSummary({
    clip: id,
    quality,
    sound: heard,
    signatures: { dhash, peaks },
  });
  return { summary, track: { quality: plain(quality), sound: plain(heard), dhash } };
}

/** Typed series do not survive JSON. */
function plain(measured: object | null): object | null {
  if (!measured) return null;
  const fields = Object.entries(measured).map(([name, value]) => [
    name,
    ArrayBuffer.isView(value) ? Array.from(value as Float64Array) : value,
  ]);
  return Object.fromEntries(fields);
}
