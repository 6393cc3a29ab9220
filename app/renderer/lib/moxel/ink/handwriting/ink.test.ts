import { expect, test } from "vitest";
import { ln } from "../hand-alphabet/index.ts";
import { contrast, inkFor, inkPath, inkWidths, sizeFor } from "./index.ts";

test("the line touches down softly, swells at a corner and thins on the way", () => {
  const stroke = [...ln(0, 0, 100, 0), ...ln(100, 0, 100, 100)];
  const widths = inkWidths(stroke, 4);
  const at = (share: number) => widths[Math.round(share * (widths.length - 1))] ?? NaN;
  expect(at(0)).toBeLessThan(at(0.25));
  expect(at(0.25)).toBeLessThan(at(0.5));
  expect(at(1)).toBeLessThan(at(0.75));
  expect(inkWidths(ln(0, 0, 5, 0), 4)).toEqual(ln(0, 0, 5, 0).map(() => 4.8));
  expect(inkWidths([[1, 1]], 4)).toEqual([4.6]);
});

test.each([
  { upto: 0, ends: null },
  { upto: 5, ends: 5 + 1.5 },
  { upto: 99, ends: 10 + 2 },
  { upto: undefined, ends: 10 + 2 },
])("ink laid up to $upto reaches $ends", ({ upto, ends }) => {
  const path = inkPath(
    [
      [0, 0],
      [10, 0],
    ],
    [2, 4],
    upto,
  );
  expect(rightmost(path)).toBe(ends);
});

test("a stroke that turns back leaves no hole: its bands wind as its discs do", () => {
  const thereAndBack = [...ln(0, 0, 3, 1), ...ln(3, 1, -1, -2)];
  const path = inkPath(thereAndBack, inkWidths(thereAndBack, 2));
  const bands = [...path.matchAll(/M([^AZ]+)Z/g)].map(([, corners = ""]) => {
    const [x0 = 0, y0 = 0, x1 = 0, y1 = 0, x2 = 0, y2 = 0] = corners.split(/[L ]/).map(Number);
    return Math.sign((x1 - x0) * (y2 - y0) - (y1 - y0) * (x2 - x0));
  });
  expect(new Set(bands)).toEqual(new Set([1]));
});

test("a lone dab is a disc", () => {
  expect(rightmost(inkPath([[3, 3]], [2]))).toBe(4);
  expect(inkPath([], [])).toBe("");
});

test.each([
  { screen: "unknown", options: {}, size: 22 },
  { screen: "small", options: { vbW: 2560, k: 2 }, size: 40 },
  { screen: "wide", options: { vbW: 1700 }, size: 23 },
  { screen: "very wide", options: { vbW: 2200 }, size: 25 },
  { screen: "unknown, beside a tall figure,", options: { figure: { h: 420 } }, size: 25 },
  { screen: "unknown, beside a low figure,", options: { figure: { h: 100 } }, size: 20 },
])("on a screen that is $screen Moxel writes at $size px", ({ options, size }) => {
  expect(sizeFor(options)).toBe(size);
});

test("every skin's ink reads on white, on ink and on black", () => {
  for (const skin of ["coral", "yellow", "turquoise", "purple", "white", "ink", "plaid"]) {
    for (const ground of [1, 0.92, 0.02, 0]) {
      expect(inkFor(skin, ground).ratio, `${skin} on ${ground}`).toBeGreaterThanOrEqual(3);
    }
  }
  expect(inkFor("coral", 0.02).skin).toBe("coral");
  expect(inkFor("coral", 1).skin).toBe("purple");
  expect(contrast("#000000", 1)).toBe(21);
});

/** Each disc begins at its rightmost point. */
function rightmost(path: string): number | null {
  const discs = [...path.matchAll(/M(\S+) [^ML]+?A/g)].map(([, x]) => Number(x));
  return discs.length > 0 ? Math.max(...discs) : null;
}
