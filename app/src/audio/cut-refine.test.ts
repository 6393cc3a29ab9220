import { expect, test } from "vitest";
import { refineCuts, type RefineAudio } from "./cut-refine.ts";

const id = "0123456789abcdef";
const rate = { num: 25, den: 1 };
const need = { id, rate, points: [{ t: 1, lo: 0.9, hi: 1.1 }] };
const silence = { pcm: new Int16Array(32_000) };

/** Two seconds of a 100 Hz hum, attenuated in the given ranges. */
function hum(...soft: [from: number, to: number, gain: number][]): RefineAudio {
  const gain = (s: number) => soft.find(([from, to]) => s >= from && s < to)?.[2] ?? 1;
  const wave = (i: number) => Math.sin((2 * Math.PI * 100 * (i + 0.5)) / 16_000);
  return { pcm: Int16Array.from({ length: 32_000 }, (_, i) => 8000 * gain(i / 16_000) * wave(i)) };
}

const only = (audio: RefineAudio, more: object) =>
  refineCuts(audio, { ...need, ...more }).points[0];

test("leaves a cut in silence where it was requested", () => {
  expect(refineCuts(silence, need)).toEqual({
    v: 1,
    id,
    points: [
      {
        frame: 25,
        db: -100,
        quiet: { s: 1, db: -100 },
        zc_s: 1,
        in_quiet: true,
        cands: [
          [23, -100],
          [24, -100],
          [25, -100],
          [26, -100],
          [27, -100],
        ],
      },
    ],
  });
});

test("a cut moves to the pause between two words", () => {
  const found = only(hum([0.95, 0.97, 0]), {});
  expect(found).toMatchObject({ frame: 24, in_quiet: true });
  expect(found?.quiet?.s).toBeCloseTo(0.96, 3);
  expect(found?.cands).toHaveLength(5);
});

test("prefers the frame edge inside the quiet window when two are nearly as quiet", () => {
  const found = only(hum([0.999, 1.019, 0.89], [1.03, 1.05, 0.92]), {});
  expect(found).toMatchObject({ frame: 25, in_quiet: true });
  const levels = new Map(found?.cands);
  expect(levels.get(26)).toBeLessThan(levels.get(25) ?? 0);
});

test("maps camera time to the recording and reports results in camera time", () => {
  // camera second 100 plays at 0.9 + 0.1 s
  const clock = { offset_s: -99.1, drift_ppm: 1000 };
  const points = [{ t: 100, lo: 99.9, hi: 100.1 }];
  const found = only(hum([0.99, 1.01, 0]), { clock, points });
  expect(found).toMatchObject({ frame: 2500, in_quiet: true });
  expect(found?.quiet?.s).toBeCloseTo(100, 3);
});

test("two channels that cancel each other are still loud", () => {
  const { pcm } = hum();
  const both = new Int16Array(2 * pcm.length);
  for (const [i, sample] of pcm.entries()) both.set([sample, -sample], 2 * i);
  expect(only({ pcm: both, channels: 2 }, {})?.db).toBeGreaterThan(-20);
});

const edge = (by: number) => ({ t: 1 + by, lo: 1 + by, hi: 1 + by });
test.each([
  { said: "a frame edge 0.4 ms away is in reach", points: [edge(0.0004)], frame: 25 },
  {
    said: "a frame edge 0.6 ms away is out of reach",
    points: [edge(0.0006)],
    frame: null,
    why: "no frame edge in reach",
  },
  {
    said: "a point outside the recording is not placed",
    points: [edge(5)],
    frame: null,
    why: "outside the recording",
    quiet: null,
  },
])("$said", ({ points, said: _said, ...found }) => {
  expect(only(silence, { points })).toMatchObject(found);
});

test("reports the quietest frame edges in frame order", () => {
  const cands = only(hum([0.9, 1, 0]), { rate: { num: 240_000, den: 1001 } })?.cands ?? [];
  expect(cands).toHaveLength(16);
  expect(cands).toEqual(cands.toSorted(([a], [b]) => a - b));
  expect(cands.every(([, db]) => db < -20)).toBe(true);
});

test.each<[string, object, object]>([
  ["refine: the need has no id", silence, { id: id.toUpperCase() }],
  ["refine: the need has no id", silence, { id: id.slice(1) }],
  ["refine: the frame rate is not {num, den}", silence, { rate: { num: 241, den: 1 } }],
  ["refine: the clock is not {offset_s, drift_ppm}", silence, { clock: {} }],
  ["refine: 1 to 512 points", silence, { points: Array(513).fill(edge(0)) }],
  [
    "refine: point 1 is not {t, lo, hi} with lo ≤ t ≤ hi",
    silence,
    { points: [edge(0), { t: 1, lo: 2, hi: 3 }] },
  ],
  ["refine: 1 or 2 channels", { ...silence, channels: 3 }, {}],
  ["refine: a sample rate from 8 kHz", { ...silence, sampleRate: 7999 }, {}],
])("%s", (message, audio, more) => {
  expect(() => refineCuts({ ...silence, ...audio }, { ...need, ...more })).toThrow(
    new RangeError(message),
  );
});
