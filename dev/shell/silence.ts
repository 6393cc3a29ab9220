/**
 * NAME     silence: writes a silent WAV file
 * PURPOSE  Without one, the microphone that pages open beeps.
 * SCOPE    Exports ensureWavFile.
 */
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";

const RATE = 16_000;

/** Writes one second of silence unless the file exists. Returns its path. */
export function ensureWavFile(path: string): string {
  if (existsSync(path)) return path;
  const samples = Buffer.alloc(RATE * 2);
  const head = Buffer.alloc(44);
  head.write("RIFF", 0);
  head.writeUInt32LE(36 + samples.length, 4);
  head.write("WAVEfmt ", 8);
  head.writeUInt32LE(16, 16);
  head.writeUInt16LE(1, 20); // PCM
  head.writeUInt16LE(1, 22); // one channel
  head.writeUInt32LE(RATE, 24);
  head.writeUInt32LE(RATE * 2, 28);
  head.writeUInt16LE(2, 32);
  head.writeUInt16LE(16, 34);
  head.write("data", 36);
  head.writeUInt32LE(samples.length, 40);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, Buffer.concat([head, samples]));
  return path;
}
