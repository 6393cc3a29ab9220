/*
 * Checks the loudness meter and its verdicts against computed tones, real speech and fixed
 * numbers. Tones are built in memory and go straight to measurePcm, while the speech is also
 * measured by ffmpeg, whose answer is the yardstick. The later tests feed numbers or silence
 * through judgeLoudness and loudnessLine, so status and wording are checked together.
 */
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { createRenderMeter, judgeLoudness, loudnessLine, measurePcm } from "./render-loudness.ts";

const RATE = 48_000;
const FORMAT = { rate: RATE, channels: 2 };

/** A sine in both channels, or in one. */
function sine(seconds: number, { hz = 997, level = 32_767, right = true } = {}): Int16Array {
  const samples = new Int16Array(seconds * RATE * 2);
  for (let frame = 0; frame < seconds * RATE; frame += 1) {
    const value = Math.round(level * Math.sin((2 * Math.PI * hz * frame) / RATE));
    samples[frame * 2] = value;
    // A new Int16Array is all zeros, so without this write the right channel is silent.
    if (right) samples[frame * 2 + 1] = value;
  }
  return samples;
}

test("the standard's own reference tone reads as it should", () => {
  expect(measurePcm(sine(5), FORMAT).integrated_lufs).toBeCloseTo(0, 1);
  // One channel carries half the power of two, and 10 * log10(0.5) is -3.01.
  expect(measurePcm(sine(5, { right: false }), FORMAT).integrated_lufs).toBeCloseTo(-3.01, 1);
});

test.each(["meet-coral.mp3", "meet-yellow.mp3"])("speech measures as in ffmpeg: %s", (name) => {
  const speech = `app/renderer/lib/moxel/team-welcome/${name}`;
  const raw = ffmpeg("-i FILE -ar 48000 -ac 2 -f s16le pipe:1", speech);
  // The copy gets a buffer of its own that starts at byte 0. A Node Buffer can be a view into a
  // larger shared one, and its `buffer` would then bring in foreign bytes.
  const samples = new Int16Array(Uint8Array.from(raw).buffer);
  const measured = measurePcm(samples, FORMAT);
  const meter = "aresample=48000,aformat=channel_layouts=stereo,ebur128=peak=true:metadata=1";
  const read = ffmpeg(`-i FILE -af ${meter},ametadata=print:file=- -f null -`, speech).toString();
  // ffmpeg prints running values as it goes, so only the last one covers the whole file. A missing
  // key gives NaN, which fails the comparisons below.
  const last = (key: string) => Number(read.split(`lavfi.r128.${key}=`).at(-1)?.split("\n", 1)[0]);
  expect(Math.abs(measured.integrated_lufs - last("I"))).toBeLessThan(0.1);
  const peak = 20 * Math.log10(Math.max(last("true_peaks_ch0"), last("true_peaks_ch1")));
  expect(Math.abs(measured.true_peak_dbtp - peak)).toBeLessThan(0.3);
});

test("a stream in pieces measures as it does whole, also between samples", () => {
  // At a quarter of the rate and between its samples, this tone peaks higher than any of them.
  const tone = new Int16Array(2 * RATE);
  for (let at = 0; at < tone.length; at += 1) {
    // The shift of an eighth of a turn puts every sample at about 11,314 either way, while the
    // wave itself reaches 16,000: 3.01 dB more.
    tone[at] = Math.round(16_000 * Math.sin((Math.PI / 2) * at + Math.PI / 4));
  }
  const format = { rate: RATE, channels: 1 };
  const whole = measurePcm(tone, format);
  expect(whole.true_peak_dbtp).toBeGreaterThan(whole.sample_peak_dbfs + 2.5);
  const meter = createRenderMeter(format);
  // 333 divides neither the 4,800 samples of a segment nor the meter's peak blocks, so pieces end
  // in the middle of both. With one channel, any size is whole frames.
  for (let at = 0; at < tone.length; at += 333) meter.push(tone.subarray(at, at + 333));
  expect(meter.result()).toEqual(whole);
});

// The tolerance is 1 LU, edge included: -17 passes for -16, and -17.01 fails though it is printed
// as -17. An unknown level such as "__proto__" falls back to the default target.
test.each([
  [-17, -1, "podcast", "passed", null],
  [
    -17.01,
    -1,
    "podcast",
    "failed",
    "The finished movie measures -17 LUFS, under the -16 LUFS you asked for.",
  ],
  [
    -12.4,
    -0.3,
    undefined,
    "failed",
    "The finished movie measures -12.4 LUFS, over the -14 LUFS the web plays at. Its peaks reach -0.3 dBTP, over the -1.5 dBTP ceiling.",
  ],
  [
    -14,
    -1,
    "__proto__",
    "failed",
    "The finished movie's peaks reach -1 dBTP, over the -1.5 dBTP ceiling.",
  ],
])("%d LUFS with peaks of %d for %s has %s", (lufs, peak, level, status, line) => {
  const measured = { integrated_lufs: lufs, true_peak_dbtp: peak, duration_s: 60 };
  const check = judgeLoudness(measured, level);
  expect(check.status).toBe(status);
  expect(loudnessLine(check)).toBe(line);
});

test("silence fails, and sound that is too short or unread is never a pass", () => {
  const quiet = measurePcm(new Int16Array(RATE * 4), FORMAT);
  expect(loudnessLine(judgeLoudness(quiet))).toBe("The finished movie's sound is silent.");
  // 0.3 s fills three segments, one short of a block, so the loudness is minus infinity here too.
  // Only the duration tells this from silence.
  expect(judgeLoudness(measurePcm(sine(0.3), FORMAT)).status).toBe("unmeasured");
  expect(judgeLoudness(null, "podcast", "no-sound")).toMatchObject({
    status: "unmeasured",
    why: "no-sound",
  });
});
