/*
 * Exercises label placement with small hand-computed layouts. The grid tests stamp boxes into a
 * fresh map, then read the map back through the count of newly busy cells or the move a label
 * makes. The others build shapes and check the spots or regions derived from them.
 */
import { expect, test } from "vitest";
import { shape } from "#dev/test-kit/page/shape-beat.ts";
import { segmentSpots } from "./chip-spots.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { nudgeOffOccupied, stampOccupancyBox } from "./occupancy.ts";
import { areaRegionsOf, inConvex, insideBoxes, regionAt, regionInnerBox } from "./regions.ts";

const emptyGrid = () => {
  // Two separate arrays, so a stamp that leaked into the captured cells would show.
  const cells = () => new Uint8Array(30 * 30);
  return { cols: 30, rows: 30, cellPx: 10, cells: cells(), page: cells() };
};

test("stamping takes the cell at a boundary too, once, and leaves the captured cells", () => {
  // With 10-pixel cells, x from 0 to 10 touches columns 0 and 1, hence 2; x = 400 lies beyond the
  // 300-pixel grid.
  const grid = emptyGrid();
  const stamp = (x: number) => stampOccupancyBox(grid, { x, y: 2, w: 10, h: 2 });
  expect([stamp(0), stamp(0), stamp(400), grid.page.includes(1)]).toEqual([2, 0, 0, false]);
});

test.each([
  { name: "moves one step up first", options: {}, dy: -20 },
  { name: "stays inside its bounds", options: { bounds: { x: 0, y: 95, w: 300, h: 99 } }, dy: 20 },
  { name: "stays at the threshold", options: { busyAt: 1 }, dy: 0 },
])("a label on busy cells $name", ({ options, dy }) => {
  const grid = emptyGrid();
  const label = { x: 101, y: 101, w: 38, h: 8 };
  // The label's own cells are now all busy, so its fraction is 1, which only `busyAt: 1`
  // tolerates. Moving up gives y = 81, above the bounds' top of 95, so that case goes down.
  stampOccupancyBox(grid, label);
  expect(nudgeOffOccupied(label, grid, { step: 20, ...options })).toMatchObject({ dx: 0, dy });
});

test("a free line offers both sides of its middle; a mark or a short line offers nothing", () => {
  const line = shape("line", [0, 0], [100, 0]);
  // The reach is 4 + 20 / 2 = 14, so the tops are 14 - 10 = 4 and -14 - 10 = -24.
  expect(segmentSpots(line, 40, 20, 4).slice(0, 2)).toEqual([
    { x: 30, y: 4 },
    { x: 30, y: -24 },
  ]);
  expect(segmentSpots({ ...line, crisp: true }, 40, 20, 4)).toEqual([]);
  // A side must be longer than half the label's larger dimension, and 100 is not above 200 / 2.
  expect(segmentSpots(line, 200, 20, 4)).toEqual([]);
});

test("the smaller of two regions holds a point, and its inner box keeps the pad", () => {
  const triangle = shape("polygon", [0, 0], [0, 400], [400, 0]);
  const closed = shape("path", [20, 20], [120, 20], [120, 80], [20, 80], [20, 20]);
  const regions = areaRegionsOf([
    triangle,
    closed,
    shape("path", [0, 0], [90, 0], [90, 90], [0, 90]),
  ]);
  // The open path yields no region, and the closed one drops its repeated last point.
  expect(regions.map(({ corners }) => corners.length)).toEqual([3, 4]);
  const region = regionAt(regions, { x: 50, y: 50 });
  expect(region).toBe(regions[1]);
  expect(region && regionInnerBox(region, 5)?.w).toBeCloseTo(90, 1);
  expect(regionAt(regions, { x: 300, y: 300 })).toBeNull();
});

test("the boxes inside a triangle reach into its corners, and never out of it", () => {
  const corners = [
    [0, 0],
    [0, 400],
    [400, 0],
  ] as const;
  const boxes = insideBoxes({ corners });
  // The slanted side is x + y = 400, so the bottom-right corner decides whether a box crosses it.
  const isInside = ({ x, y, w, h }: Box) => inConvex([x, y], corners) && x + w + y + h <= 400;
  expect([boxes.length > 3, boxes.every(isInside)]).toEqual([true, true]);
  expect(Math.max(...boxes.map(({ x, w }) => x + w))).toBeGreaterThan(300);
});
