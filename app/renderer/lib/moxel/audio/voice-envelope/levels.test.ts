import { expect, test } from "vitest";
import { channelsOf, levels, levelsStream } from "./levels.ts";

const steady = (value: number, length = 160) => new Float32Array(length).fill(value);

test.each([
  { name: "full scale", audio: steady(1), level: 100 },
  { name: "-20 dBFS", audio: steady(0.1), level: 80 },
  { name: "digital silence", audio: steady(0), level: 0 },
  { name: "samples that are not numbers", audio: steady(NaN), level: 0 },
  { name: "corrupt samples", audio: steady(1e9), level: 0 },
  { name: "the mean of two channels", audio: [steady(0.3), steady(-0.1)], level: 80 },
  { name: "a plain list, without its partial hop", audio: [...steady(0.1, 319)], level: 80 },
])("measures $name", ({ audio, level }) => {
  expect([...levels(audio, 16_000)]).toEqual([level]);
});

test("a fractional hop never drifts, however the line is cut", () => {
  const line = Float32Array.from({ length: 22_050 }, (_, i) => (Math.sin(i / 3) * i) / 22_050);
  const meter = levelsStream({ sampleRate: 22_050 });
  const ends: number[] = [];
  const pieces = [...line].flatMap((sample) => {
    const done = [...meter.push([sample])];
    if (done.length) ends.push(meter.samples);
    return done;
  });
  expect(ends.slice(0, 5)).toEqual([220, 441, 661, 882, 1102]);
  expect(pieces).toHaveLength(100);
  expect(pieces).toEqual([...levels(line, 22_050)]);
  meter.reset();
  expect([...meter.push(line)]).toEqual(pieces);
});

test("refuses an impossible sample rate, and anything that is not audio", () => {
  expect(() => levelsStream({ sampleRate: 999 })).toThrow(RangeError);
  expect(() => levelsStream({ sampleRate: 768_001 })).toThrow(RangeError);
  expect(() => channelsOf({ length: 3 })).toThrow(TypeError);
});
