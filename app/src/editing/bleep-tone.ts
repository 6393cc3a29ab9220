/**
 * NAME     bleep-tone: makes the tone that covers words in an edit
 * SCOPE    writeTone, into the edit's own folder. The bytes are the same every time.
 */
import { mkdir, readFile } from "node:fs/promises";
import { isAbsolute, join } from "node:path";
import { writeFileAtomic } from "#main/shared/files.ts";
import type { SoundFile } from "#main/shared/video-wire.ts";

const TONE = { hz: 1000, seconds: 1, rate: 48_000, peak_db: -6, ramp_ms: 5 };
export const TONE_NAME = "Ottervale bleep tone.wav";
const HEADER_BYTES = 44;

/** A 16-bit WAV file of a sine that never clicks. */
export function toneWav(given: Partial<typeof TONE> = {}): Buffer {
  const { hz, seconds, rate, peak_db: peak, ramp_ms: rampMs } = { ...TONE, ...given };
  if (!(hz > 0 && hz < rate / 2))
    throw new RangeError("the tone must sit under half the sample rate");
  if (!(seconds >= 0.2 && seconds <= 30)) throw new RangeError("the tone is 0.2 to 30 seconds");
  const count = Math.round(seconds * rate);
  const ramp = Math.max(1, Math.round((rampMs / 1000) * rate));
  const loudest = 32_767 * 10 ** (peak / 20);
  const wav = Buffer.alloc(HEADER_BYTES + count * 2);
  wav.write("RIFF", 0, "ascii");
  wav.writeUInt32LE(36 + count * 2, 4);
  wav.write("WAVEfmt ", 8, "ascii");
  wav.writeUInt32LE(16, 16);
  wav.writeUInt16LE(1, 20);
  wav.writeUInt16LE(1, 22);
  wav.writeUInt32LE(rate, 24);
  wav.writeUInt32LE(rate * 2, 28);
  wav.writeUInt16LE(2, 32);
  wav.writeUInt16LE(16, 34);
  wav.write("data", 36, "ascii");
  wav.writeUInt32LE(count * 2, 40);
  for (let at = 0; at < count; at += 1) {
    const edge = Math.min(1, at / ramp, (count - 1 - at) / ramp);
    const sample = loudest * edge * Math.sin((2 * Math.PI * hz * at) / rate);
    wav.writeInt16LE(Math.round(sample), HEADER_BYTES + at * 2);
  }
  return wav;
}

export async function writeTone(dir: string): Promise<SoundFile> {
  if (!isAbsolute(dir))
    throw new TypeError("the tone goes into the job's folder, by its full path");
  const wav = toneWav();
  const file = join(dir, TONE_NAME);
  await mkdir(dir, { recursive: true });
  const there = await readFile(file).catch(() => null);
  if (!there?.equals(wav)) await writeFileAtomic(file, wav);
  return { file, duration_s: TONE.seconds, channels: 1, rate: TONE.rate };
}
