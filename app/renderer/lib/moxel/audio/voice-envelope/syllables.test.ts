import { expect, test } from "vitest";
import { analyse, env01, envAt, gaps, level01, nuclei, stresses } from "./syllables.ts";

const run = (hops: number, level: number) => Array<number>(hops).fill(level);
const rounded = (curve: Float64Array) => [...curve].map((it) => Math.round(it * 1000) / 1000);
/** 80 ms that rise to a peak at the fifth hop. */
const syllable = (peak: number) => [-24, -12, -6, -2, 0, -2, -6, -12].map((db) => peak + db);

test.each([
  { levels: [90, 70, 50, 20, 0], expected: [1, 0.5, 0, 0, 0] },
  { levels: [60, 40, 20], expected: [1, 0.5, 0] },
  { levels: [30, 0], expected: [1, 0] },
  { levels: [29, 20], expected: [0, 0] },
])("maps $levels relative to the peak", ({ levels, expected }) => {
  expect(rounded(level01(levels))).toEqual(expected);
});

test("the envelope rises fast and falls slowly", () => {
  const env = rounded(env01([...run(30, 90), 0, 0]));
  expect([env.slice(0, 3), env.slice(-2)]).toEqual([
    [0.487, 0.736, 0.865],
    [0.895, 0.801],
  ]);
  expect([-1, 15, 40].map((ms) => envAt([1, 0.5, 0.25, 1], ms, 10))).toEqual([0, 0.375, 0]);
});

test("a pause needs 140 ms", () => {
  const level = [1, ...run(13, 0), 1, ...run(14, 0)];
  expect(gaps(level)).toEqual([{ i0: 15, i1: 29, t0: 150, t1: 290 }]);
});

test.each([
  {
    name: "the stronger of two close peaks",
    middle: [...syllable(80), ...syllable(90)],
    at: [170],
  },
  { name: "the earlier, if it is stronger", middle: [...syllable(90), ...syllable(80)], at: [90] },
  { name: "no ripple on a held vowel", middle: [...run(30, 89), 90, ...run(30, 89)], at: [] },
  { name: "no faint sound", middle: [...syllable(90), ...run(9, 0), ...syllable(60)], at: [90] },
])("finds $name", ({ middle, at }) => {
  const found = nuclei([...run(5, 50), ...middle, ...run(5, 50)]);
  expect(found.map(({ t }) => t)).toEqual(at);
});

test.each([
  { name: "above its neighbours", strengths: [0.9, 0.5, 0.5], at: [0] },
  { name: "not within 450 ms of the last", strengths: [0.9, 0.5, 0.9, 0.5], at: [0] },
  { name: "again after 450 ms", strengths: [0.9, 0.5, 0.5, 0.9], at: [0, 600] },
  { name: "never under 0.6", strengths: [0.55, 0.1, 0.1], at: [] },
  { name: "never among equals", strengths: [0.9, 0.9, 0.9], at: [] },
])("a stress stands $name", ({ strengths, at }) => {
  const found = strengths.map((s, k) => ({ i: k * 20, t: k * 200, s }));
  expect(stresses(found).map(({ t }) => t)).toEqual(at);
});

test("phrases start at the first sound and after each pause, but not after the last", () => {
  const pause = run(20, 0);
  const line = analyse([...pause, ...syllable(90), ...pause, ...syllable(75), ...pause]);
  expect([line.onset, line.phrases.map(({ t }) => t), line.gaps.length]).toEqual([
    200,
    [200, 490],
    3,
  ]);
  expect(line.nuclei.map(({ stress }) => stress)).toEqual([true, false]);
  expect(analyse(run(20, 29))).toMatchObject({
    onset: null,
    nuclei: [],
    gaps: [{ i0: 0, i1: 20 }],
  });
});
