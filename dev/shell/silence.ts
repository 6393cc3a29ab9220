/**
 * NAME     silence: a WAV file with nothing on it
 * PURPOSE  a microphone that nobody speaks into hears nothing, where the browser's own stand-in would beep
 * SCOPE    ensureSound
 */
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";

const RATE = 16_000;

/** Leaves a file that is there as it is; answers its path. */
export function ensureSound(path: string): string {
  if (existsSync(path)) return path;
  const samples = Buffer.alloc(RATE * 2);
  const head = Buffer.alloc(44);
  head.write("RIFF", 0);
  head.writeUInt32LE(36 + samples.length, 4);
  head.write("WAVEfmt ", 8);
  head.writeUInt32LE(16, 16);
  head.writeUInt16LE(1, 20); // plain samples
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
