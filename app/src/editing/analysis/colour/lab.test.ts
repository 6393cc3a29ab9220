import { expect, test } from "vitest";
import { deltaE2000, displayToLab, labToDisplay } from "./lab.ts";
import type { Vec3 } from "./matrix.ts";

test.each<{ name: string; rgb: Vec3; lab: Vec3 }>([
  { name: "white", rgb: [1, 1, 1], lab: [100, 0, 0] },
  { name: "black", rgb: [0, 0, 0], lab: [0, 0, 0] },
  { name: "a value below black", rgb: [-0.5, -0.5, -0.5], lab: [0, 0, 0] },
  {
    name: "full red, whose primary Rec. 709 shares with sRGB",
    rgb: [1, 0, 0],
    lab: [53.24, 80.09, 67.2],
  },
])("converts $name to CIELAB", ({ rgb, lab }) => {
  const found = displayToLab(...rgb);
  expect(Math.max(...found.map((value, i) => Math.abs(value - Number(lab[i]))))).toBeLessThan(0.05);
});

test("returns every display colour from CIELAB, and clips what no display shows", () => {
  const shown: Vec3[] = [
    [0.02, 0.9, 0.31],
    [0.6, 0.01, 0.5],
    [0.003, 0.002, 0.001],
  ];
  for (const rgb of shown)
    expect(labToDisplay(...displayToLab(...rgb)).map((value) => value.toFixed(6))).toEqual(
      rgb.map((value) => value.toFixed(6)),
    );
  const [, g, b] = labToDisplay(60, 120, -120);
  expect([g, b]).toEqual([0, 1]);
});

// Published test data for CIEDE2000, by Sharma, Wu and Dalal.
test.each([
  [50, 2.6772, -79.7751, 50, 0, -82.7485, 2.0425],
  [50, -1.3802, -84.2814, 50, 0, -82.7485, 1],
  [50, 0, 0, 50, -1, 2, 2.3669],
  [50, 2.49, -0.001, 50, -2.49, 0.0009, 7.1792],
  [50, 2.49, -0.001, 50, -2.49, 0.0011, 7.2195],
  [50, -0.001, 2.49, 50, 0.0009, -2.49, 4.8045],
  [50, -0.001, 2.49, 50, 0.0011, -2.49, 4.7461],
  [50, 2.5, 0, 50, 0, -2.5, 4.3065],
  [50, 2.5, 0, 73, 25, -18, 27.1492],
  [50, 2.5, 0, 56, -27, -3, 31.903],
  [60.2574, -34.0099, 36.2677, 60.4626, -34.1751, 39.4387, 1.2644],
  [22.7233, 20.0904, -46.694, 23.0331, 14.973, -42.5619, 2.0373],
  [90.8027, -2.0831, 1.441, 91.1528, -1.6435, 0.0447, 1.4441],
  [2.0776, 0.0795, -1.135, 0.9033, -0.0636, -0.5514, 0.9082],
])("the difference of (%d, %d, %d) and (%d, %d, %d) is %d", (L1, a1, b1, L2, a2, b2, expected) => {
  expect(deltaE2000(L1, a1, b1, L2, a2, b2)).toBeCloseTo(expected, 4);
  expect(deltaE2000(L2, a2, b2, L1, a1, b1)).toBeCloseTo(expected, 4);
});
