/**
 * NAME     song: measures the user's own song, so that a film can be cut to it
 * PURPOSE  The video engine finds the beat and the key in these numbers. The sound itself stays on the computer.
 * SCOPE    Only reads the song. Its decoded copy is a temporary file, which is removed.
 */
import { createHash, randomBytes } from "node:crypto";
import { readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { FULL_SCALE, samplesOf } from "#main/audio/pcm.ts";
import { readWavPcm16 } from "#main/jobs/listener/wav.ts";
import type { AppsArea } from "#main/platform/types.ts";
import { MAX_FEATURE_BYTES, type MusicFeatures, SAMPLE_RATE, type SongMeasures } from "./format.ts";
import { musicFeaturesFromPcm } from "./measure.ts";
import { packFeatures } from "./pack-features.ts";
import { type ProbeDeps, probeSong, requireSongLength } from "./probe.ts";
import { songRefusal } from "./refusal.ts";

export { type MusicFeatures, PROTECTED_EXT, SONG_EXT, type SongMeasures } from "./format.ts";
export { musicFeaturesFromPcm } from "./measure.ts";
export { type ProbeDeps, probeSong } from "./probe.ts";
export { SongRefused, songRefusal } from "./refusal.ts";

export interface SongDeps extends ProbeDeps {
  platform: ProbeDeps["platform"] & { apps: Pick<AppsArea, "tool"> };
  tmpDir: string;
  signal?: AbortSignal;
  /** Measuring takes about a second, so a caller may do it on a worker thread. */
  measure?: (samples: Float32Array) => SongMeasures | Promise<SongMeasures>;
}

const TIMEOUT_MS = 600_000;

/** Rejects with a `SongRefused`, or with the runner's own error when `signal` stopped it. */
export async function songFeatures(file: string, deps: SongDeps): Promise<MusicFeatures> {
  await probeSong(file, deps);
  const { samples, print } = await decodeSong(file, deps);
  const measure = deps.measure ?? musicFeaturesFromPcm;
  const features = packFeatures(await measure(samples), { print });
  if (Buffer.byteLength(JSON.stringify(features)) > MAX_FEATURE_BYTES)
    throw songRefusal("too-long");
  return features;
}

async function decodeSong(
  file: string,
  deps: SongDeps,
): Promise<{ samples: Float32Array; print: string }> {
  const pcm = await convertSong(file, deps);
  const samples = Float32Array.from(samplesOf(pcm), (sample) => sample / FULL_SCALE);
  requireSongLength(samples.length / SAMPLE_RATE);
  return { samples, print: createHash("sha256").update(pcm).digest("hex").slice(0, 12) };
}

async function convertSong(
  file: string,
  { platform, run, tmpDir, signal }: SongDeps,
): Promise<Uint8Array> {
  const wav = join(tmpDir, `ot-song-${randomBytes(6).toString("hex")}.wav`);
  const format = ["-f", "WAVE", "-d", `LEI16@${SAMPLE_RATE}`, "-c", "1", "--mix"];
  const options = { timeout: TIMEOUT_MS, ...(signal && { signal }), ...(run && { run }) };
  try {
    await platform.apps.tool("afconvert", [...format, file, wav], options);
    const { sampleRate, channels, pcm } = readWavPcm16(await readFile(wav));
    if (sampleRate !== SAMPLE_RATE || channels !== 1) throw new Error("another format");
    return pcm;
  } catch (error) {
    throw signal?.aborted ? error : songRefusal("unreadable", error);
  } finally {
    await rm(wav, { force: true }).catch(() => undefined);
  }
}
