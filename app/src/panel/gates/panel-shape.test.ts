/*
 * Expands the outline's runs into one inset per row and compares them with a 20-point circle.
 */
import { expect, test } from "vitest";
import { panelShape } from "./panel-shape.ts";

test("the outline’s corners are round, and a low band has round ends", () => {
  const rows = panelShape({ width: 200, height: 60 }).flatMap(({ x, width, height }) => {
    expect(x * 2 + width).toBe(200);
    return Array.from({ length: height }, () => x);
  });
  const corner = [16, 12, 10, 9, 7, 6, 5, 4, 4, 3, 2, 2, 1, 1, 1, 1, 0, 0, 0, 0];
  expect(rows).toEqual([...corner, ...Array.from({ length: 20 }, () => 0), ...corner.toReversed()]);
  const band = panelShape({ width: 300, height: 41 });
  // Height 41 still allows the full radius of 20, which leaves one straight row.
  expect(band.at(0)?.x).toBe(16);
  expect(band.reduce((sum, { height }) => sum + height, 0)).toBe(41);
});
