/**
 * NAME     decode-sound: decodes a clip's sound to 16 kHz
 * SCOPE    Only reads the clip. The sound passes through a temporary folder, which is removed.
 * NOTES    An hour of stereo takes about half a gigabyte.
 */
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { isAbsolute, join } from "node:path";
import { samplesOf } from "#main/audio/pcm.ts";
import { readWavPcm16 } from "#main/jobs/listener/wav.ts";
import type { FrameDeps } from "../../frames/index.ts";

export interface DecodedSound {
  ok: true;
  rate: number;
  mono: Int16Array;
  /** Only for a clip with several channels, as is `right`. */
  left?: Int16Array;
  right?: Int16Array;
}

export const RATE = 16_000;
const TIMEOUT_MS = 600_000;
const UNREADABLE = { ok: false, why: "the sound could not be read" } as const;

export async function decodeSound(
  file: string,
  { platform, run, tmpdir: parent = tmpdir() }: FrameDeps,
  { timeoutMs = TIMEOUT_MS }: { timeoutMs?: number } = {},
): Promise<DecodedSound | { ok: false; why: string }> {
  if (!isAbsolute(file)) throw new TypeError("the clip must be an absolute path");
  const folder = await mkdtemp(join(parent, "ot-sound-"));
  try {
    const input = { file, outFile: join(folder, "sound.wav"), req: { rate: RATE, channels: null } };
    const options = { timeout: timeoutMs, ...(run && { run }) };
    const decoded = await platform.video.decode("sound", input, options);
    if (!decoded.ok) return UNREADABLE;
    const wav = await readFile(input.outFile).then(readWav16, () => null);
    if (!wav) return UNREADABLE;
    return wav.rate === RATE
      ? soundOf(wav.channels)
      : { ok: false, why: "the sound did not convert to 16 kHz" };
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

function soundOf([left, right]: readonly Int16Array[]): DecodedSound {
  if (!left || !right) return { ok: true, rate: RATE, mono: left ?? new Int16Array() };
  const mono = left.map((sample, i) => (sample + (right[i] ?? 0)) >> 1);
  return { ok: true, rate: RATE, mono, left, right };
}

/** Throws for a file that is no 16-bit WAV. Returns whole frames only. */
export function readWav16(bytes: Uint8Array): { rate: number; channels: Int16Array[] } {
  const { sampleRate: rate, channels: count, pcm } = readWavPcm16(bytes);
  if (count < 1) throw new Error("the WAV has no channels");
  const samples = samplesOf(pcm);
  const length = Math.floor(samples.length / count);
  const channels = Array.from({ length: count }, (_, channel) => {
    const own = new Int16Array(length);
    for (let i = 0; i < length; i++) own[i] = samples[i * count + channel] ?? 0;
    return own;
  });
  return { rate, channels };
}
