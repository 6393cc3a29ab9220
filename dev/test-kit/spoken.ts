/**
 * NAME     spoken: a recording with known words, and an exact recogniser for it
 * PURPOSE  For any part of the recording, the recogniser returns exactly the words in that part.
 * SCOPE    Exports speak, and two voices: buzz (synthetic) and espeak (real speech).
 * NOTES    Each sample's low byte holds the number of its word, which is inaudible.
 */
import { spawnSync } from "node:child_process";
import { samplesOf } from "#main/audio/pcm.ts";
import { resamplePcm16 } from "#main/audio/resample.ts";

const SAMPLES_PER_MS = 16;
const WORD_MS = 300;
const FRAME_SAMPLES = 480;
const SCALE = 32_768;
const ESPEAK_RATE = 22_050;
const WAV_HEADER_BYTES = 44;

export interface Spoken {
  /** Frames of 30 ms, as the microphone sends them. */
  frames: Buffer[];
  /** A word counts if at least half of it is present. */
  hear: (samples: Float32Array) => string;
}

/**
 * Takes sentences, and pauses in milliseconds. `voice` synthesises each word, by default as a buzz.
 */
export function speak(
  script: readonly (string | number)[],
  voice: (word: string) => Int16Array = () => buzz(),
): Spoken {
  const words: { word: string; length: number }[] = [];
  const parts = script.flatMap((part) => {
    if (typeof part === "number") return [new Int16Array(part * SAMPLES_PER_MS)];
    return part.split(" ").map((word) => {
      const sound = voice(word);
      words.push({ word, length: sound.length });
      return sound.map((sample) => (sample & ~0xff) | words.length);
    });
  });
  const length = parts.reduce((sum, part) => sum + part.length, 0);
  const all = new Int16Array(Math.ceil(length / FRAME_SAMPLES) * FRAME_SAMPLES);
  let filled = 0;
  for (const part of parts) {
    all.set(part, filled);
    filled += part.length;
  }
  const frames = Array.from({ length: all.length / FRAME_SAMPLES }, (_, i) =>
    Buffer.from(all.slice(i * FRAME_SAMPLES, (i + 1) * FRAME_SAMPLES).buffer),
  );
  return {
    frames,
    hear(samples) {
      const counts = Array<number>(words.length + 1).fill(0);
      for (const sample of samples) {
        const number = (sample * SCALE) & 0xff;
        counts[number] = (counts[number] ?? 0) + 1;
      }
      return words
        .flatMap(({ word, length }, i) => ((counts[i + 1] ?? 0) * 2 >= length ? [word] : []))
        .join(" ");
    },
  };
}

/** Loud in the middle and soft at both ends, like a syllable. */
export function buzz(ms = WORD_MS): Int16Array {
  const length = ms * SAMPLES_PER_MS;
  return Int16Array.from({ length }, (_, i) => {
    const loudness = 600 + 6000 * Math.sin((Math.PI * i) / length);
    return i % 100 < 50 ? loudness : -loudness;
  });
}

/** Synthesises a word with espeak-ng, or as a buzz if that is not installed. */
export function espeak(word: string): Int16Array {
  const said = spawnSync("espeak-ng", ["-v", "en-us", "--stdout", word], { encoding: "buffer" });
  if (said.status !== 0) return buzz();
  return samplesOf(resamplePcm16(said.stdout.subarray(WAV_HEADER_BYTES), ESPEAK_RATE, 16_000));
}
