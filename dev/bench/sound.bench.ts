/**
 * NAME     sound.bench: a minute of speech, resampled and searched for words
 * PURPOSE  both run on the main process's one thread, beside everything else
 * SCOPE    npm run bench -- sound
 */
import { bench, describe } from "vitest";
import { resamplePcm16 } from "#main/audio/resample.ts";
import { VAD } from "#main/audio/vad.ts";

const FRAME_BYTES = 960;
const wave = (i: number) => Math.round(6000 * Math.sin(i / 9) * Math.sin(i / 4000));
const minute = (rate: number) =>
  Buffer.from(Int16Array.from({ length: 60 * rate }, (_, i) => wave(i)).buffer);
const heard = minute(16_000);

describe("60 s of sound", () => {
  for (const rate of [24_000, 48_000]) {
    const captured = minute(rate);
    bench(`${rate / 1000} kHz to 16`, () => void resamplePcm16(captured, rate, 16_000));
  }
  bench("finding speech in frames of 30 ms", () => {
    const vad = new VAD();
    for (let at = 0; at < heard.length; at += FRAME_BYTES)
      vad.process(heard.subarray(at, at + FRAME_BYTES));
  });
});
