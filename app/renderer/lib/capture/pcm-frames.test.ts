import { expect, test } from "vitest";
import { FRAME_SAMPLES, PcmFramer, TARGET_RATE } from "./pcm-frames.ts";

const BLOCK = 128;

/** A second of sound as an audio thread delivers it, cut into frames. */
function frame(rate: number, ...channels: ((time: number) => number)[]): Int16Array[] {
  const framer = new PcmFramer(rate);
  return Array.from({ length: Math.floor(rate / BLOCK) }, (_, block) =>
    framer.push(
      channels.map((wave) =>
        Float32Array.from({ length: BLOCK }, (_sample, at) => wave((block * BLOCK + at) / rate)),
      ),
    ),
  )
    .flat()
    .map((buffer) => new Int16Array(buffer));
}
const tone =
  (hertz: number, loud = 0.5) =>
  (time: number) =>
    loud * Math.sin(2 * Math.PI * hertz * time);
const level = (frames: Int16Array[]) =>
  Math.max(...frames.slice(1).flatMap((it) => [...it].map(Math.abs))) / 32_767;

test.each([
  { said: "speech keeps its level", hertz: 1000, least: 0.49, most: 0.51 },
  { said: "the highest speech frequencies keep their level", hertz: 6000, least: 0.49, most: 0.51 },
  { said: "frequencies that would alias are removed", hertz: 9000, least: 0, most: 0.001 },
  { said: "chimes go", hertz: 15_000, least: 0, most: 0.001 },
])("$said", ({ hertz, least, most }) => {
  const loud = level(frame(48_000, tone(hertz)));
  expect(loud).toBeGreaterThanOrEqual(least);
  expect(loud).toBeLessThanOrEqual(most);
});

test.each([48_000, 44_100])(
  "converts a second at %i Hz to one second, without a discontinuity",
  (rate) => {
    const frames = frame(rate, tone(440));
    expect(frames.length).toBe(33);
    expect(frames.every((it) => it.length === FRAME_SAMPLES)).toBe(true);
    const samples = frames.slice(1).flatMap((it) => [...it]);
    const steepest = 0.5 * 32_767 * 2 * Math.sin((Math.PI * 440) / TARGET_RATE);
    const steps = samples.slice(1).map((it, at) => Math.abs(it - (samples[at] ?? 0)));
    expect(Math.max(...steps)).toBeLessThan(steepest * 1.02);
  },
);

test("mixes channels and clamps loud or invalid samples", () => {
  expect(level(frame(48_000, tone(440), tone(440, -0.5)))).toBe(0);
  const last = (value: number) =>
    frame(48_000, () => value)
      .at(-1)
      ?.at(-1);
  expect([last(1), last(-1), last(7), last(NaN)]).toEqual([32_767, -32_768, 32_767, 0]);
});

test("produces nothing before a device is connected", () => {
  expect(new PcmFramer(48_000).push([])).toEqual([]);
});
