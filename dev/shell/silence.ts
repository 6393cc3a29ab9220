/**
 * NAME     silence: writes a silent WAV file
 * PURPOSE  Without one, the microphone that pages open beeps.
 * SCOPE    Exports ensureWavFile.
 */
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { BYTES_PER_SAMPLE, SAMPLE_RATE, toWav } from "#main/audio/pcm.ts";

/** Writes one second of silence unless the file exists. Returns its path. */
export function ensureWavFile(path: string): string {
  if (existsSync(path)) return path;
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, toWav(Buffer.alloc(SAMPLE_RATE * BYTES_PER_SAMPLE)));
  return path;
}
