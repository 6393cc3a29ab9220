import { expect, test } from "vitest";
import { labToDisplay } from "./lab.ts";
import { type Vec3, IDENTITY } from "./matrix.ts";
import { labStats } from "./pool.ts";
import { applyTransfer, transferModel } from "./transfer.ts";

/** Colours around `mean`, spread by different amounts along slanted axes. */
function colours(mean: Vec3, [x, y, z]: Vec3): Float32Array {
  const rgb: number[] = [];
  for (let i = 0; i < 125; i++) {
    const [u, v, w] = [(i % 5) - 2, (Math.floor(i / 5) % 5) - 2, Math.floor(i / 25) - 2];
    rgb.push(...labToDisplay(mean[0] + x * u, mean[1] + y * v + u, mean[2] + z * w - v));
  }
  return Float32Array.from(rgb);
}

const recording = colours([45, 4, -6], [6, 3, 3]);
const stats = labStats({ rgb: recording, n: 125 });

test("carries the colour of one recording onto another", () => {
  const target = labStats({ rgb: colours([55, -2, 9], [8, 2, 4]), n: 125 });
  const model = transferModel(stats, target);
  const graded = recording.slice();
  for (let i = 0; i < graded.length; i += 3) {
    const [r = 0, g = 0, b = 0] = recording.subarray(i, i + 3);
    graded.set(applyTransfer(model, r, g, b), i);
  }
  const result = labStats({ rgb: graded, n: 125 });
  expect(model.capped).toBe(false);
  const gaps = [...result.mean, ...result.sd].map(
    (value, i) => value - Number([...target.mean, ...target.sd][i]),
  );
  expect(Math.max(...gaps.map(Math.abs))).toBeLessThan(0.1);
});

test.each([
  { name: "onto itself", target: stats, strength: 1 },
  {
    name: "with no strength",
    target: labStats({ rgb: colours([70, 9, 9], [2, 9, 1]), n: 125 }),
    strength: 0,
  },
])("changes nothing $name", ({ target, strength }) => {
  const { A, from, to } = transferModel(stats, target, { strength });
  expect(to).toEqual(from);
  expect(Math.max(...A.map((value, i) => Math.abs(value - Number(IDENTITY[i]))))).toBeLessThan(
    1e-9,
  );
});

test("holds how far a grey picture is stretched", () => {
  const flat = labStats({ rgb: colours([50, 0, 0], [0.5, 0.1, 0.1]), n: 125 });
  const model = transferModel(flat, stats);
  expect(model.capped).toBe(true);
  expect(Math.max(...model.gains)).toBe(2);
});

test("names the statistics that cannot be used", () => {
  expect(() => transferModel(stats, { ...stats, n: 0 })).toThrow(
    "reference: n must be a pixel count",
  );
});
