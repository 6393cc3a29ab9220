/**
 * NAME     footage-song: makes a song whose every beat is known
 * PURPOSE  A film to a song is cut on the beat, and a test can tell whether it is.
 */
import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { ffmpeg } from "./ffmpeg.ts";
import { pcm } from "../sound.ts";

const RATE = 22_050;
const BEATS_PER_BAR = 4;
/** The roots of a bar's chord, in Hz. */
const ROOTS = [220, 174.61, 261.63, 196] as const;

export interface MadeSong {
  file: string;
  bpm: number;
  /** When the first beat falls, in seconds. */
  first: number;
  duration_s: number;
}

/** A drum on each beat over held chords. Its second half is louder. */
export function makeSong(file: string, { bpm = 112, first = 0.3, duration_s = 48 } = {}): MadeSong {
  const beat = 60 / bpm;
  let seed = 1;
  const noise = () => (seed = (seed * 48_271) % 2_147_483_647) / 1_073_741_824 - 1;
  const samples = pcm(duration_s * RATE, (at) => {
    const time = at / RATE - first;
    if (time < 0) return 0;
    const since = time % beat;
    const drum = Math.exp(-since * 40) * (Math.sin(2 * Math.PI * 70 * since) + 0.5 * noise());
    const root = ROOTS[Math.floor(time / (beat * BEATS_PER_BAR)) % ROOTS.length] ?? ROOTS[0];
    const chord = [1, 1.25, 1.5].reduce(
      (sum, part) => sum + Math.sin(2 * Math.PI * root * part * time),
      0,
    );
    const loud = time > duration_s / 2 ? 1 : 0.4;
    return Math.round(loud * (9000 * drum + 1800 * chord));
  });
  mkdirSync(dirname(file), { recursive: true });
  const raw = `${file}.raw`;
  writeFileSync(raw, samples);
  ffmpeg(`-f s16le -ar ${RATE} -ac 1 -i FILE -c:a aac -b:a 128k`, raw, file);
  rmSync(raw);
  return { file, bpm, first, duration_s };
}
