/**
 * NAME     sound.bench: resampling a minute of speech, and detecting the speech in it
 * PURPOSE  Both run on the main process's only thread.
 * SCOPE    npm run bench -- sound
 */
import sharp from "sharp";
import { bench, describe } from "vitest";
import { FULL_SCALE, rms, samplesOf } from "#main/audio/pcm.ts";
import { resamplePcm16 } from "#main/audio/resample.ts";
import { VAD } from "#main/audio/vad.ts";

const FRAME_BYTES = 960;
const wave = (i: number) => Math.round(6000 * Math.sin(i / 9) * Math.sin(i / 4000));
const minute = (rate: number) =>
  Buffer.from(Int16Array.from({ length: 60 * rate }, (_, i) => wave(i)).buffer);
const heard = minute(16_000);

for (const rate of [24_000, 48_000]) {
  const captured = minute(rate);
  const levels = Uint16Array.from(samplesOf(captured), (sample) => sample + FULL_SCALE);
  describe(`60 s of sound, from ${rate / 1000} kHz to 16`, () => {
    // Native, with one second per image row. Its sinc spans three zero crossings and ours eight.
    bench("peer: sharp's shorter sinc", async () => {
      await sharp(levels, { raw: { width: rate, height: 60, channels: 1 } })
        .resize(16_000, 60, { fit: "fill", kernel: "lanczos3" })
        .toColourspace("grey16")
        .raw({ depth: "ushort" })
        .toBuffer();
    });
    bench("resampling, within 2.7 ×", () => void resamplePcm16(captured, rate, 16_000));
  });
}

describe("60 s of sound, in frames of 30 ms", () => {
  const frames = Array.from({ length: heard.length / FRAME_BYTES }, (_, i) =>
    heard.subarray(i * FRAME_BYTES, (i + 1) * FRAME_BYTES),
  );
  bench("limit: each frame's loudness", () => {
    for (const frame of frames) rms(frame);
  });
  bench("finding speech", () => {
    const vad = new VAD();
    for (const frame of frames) vad.process(frame);
  });
});
