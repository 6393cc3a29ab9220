import { describe, expect, test } from "vitest";
import { type Box, boxesIntersect, translateBox } from "#page/lib/common/geometry.ts";
import type { ShownBeat } from "#page/lib/moxel/ink/teach-style.ts";
import { coveredArea, moxelBodyAt } from "./boxes.ts";
import { arcPointAt, computeBezierPosition } from "./flight-arc.ts";
import { advanceSaturatedLabel, nudgeInkBox } from "./label-steps.ts";
import {
  actStandSpot,
  anchorPointsToTarget,
  penRoom,
  pointLandOffWords,
  pointNibInTarget,
} from "./pointing.ts";

const box = (x: number, y: number, w: number, h: number): Box => ({ x, y, w, h });
const screen = { vbW: 2000, vbH: 1200, k: 2 };
const land = { x: 900, y: 600 };
const bodyAt = (at: typeof land) => moxelBodyAt(at, 2) ?? box(0, 0, 0, 0);

describe("pointLandOffWords", () => {
  const target = box(902, 590, 80, 30);
  const underBody = box(840, 560, 100, 40);

  test("ignores the target's own words, but not a label over the target", () => {
    expect(pointLandOffWords({ ...screen, land, target, words: [underBody] })).toBe(land);
    const moved = pointLandOffWords({ ...screen, land, target, placed: [underBody] });
    expect(coveredArea(bodyAt(moved), [underBody, target])).toBe(0);
  });

  test("finds a gap between the first search's rings", () => {
    const gap = { x: land.x + 2.5 * bodyAt(land).w, y: land.y };
    const bodyOf = (x: number, y: number) =>
      Math.hypot(x - gap.x, y - gap.y) < 1 ? box(1500, 0, 10, 10) : box(0, 0, 10, 10);
    expect(pointLandOffWords({ ...screen, land, bodyOf, words: [box(0, 0, 20, 20)] })).toEqual(gap);
  });

  test("covers words rather than a label when nothing is clear", () => {
    const label = box(880, 570, 4, 4);
    const words = [box(0, 0, 2000, 500), box(0, 620, 2000, 580)];
    words.push(box(0, 500, 812, 120), box(901, 500, 1099, 120));
    const moved = pointLandOffWords({ ...screen, land, words, placed: [label] });
    expect(boxesIntersect(bodyAt(moved), label)).toBe(false);
  });
});

test.each([
  { name: "keeps a clear landing point", words: [], from: land, expected: land },
  { name: "enters the target", words: [], from: { x: 0, y: 0 }, expected: { x: 804, y: 554 } },
  {
    name: "moves the body off the words",
    words: [box(0, 400, 2000, 140)],
    from: land,
    expected: { x: 900, y: 646 },
  },
])("pointNibInTarget $name", ({ words, from, expected }) => {
  const target = box(800, 550, 200, 100);
  expect(pointNibInTarget({ ...screen, land: from, target, words })).toEqual(expected);
});

test("penRoom moves the block on the axis with room, and leaves the other alone", () => {
  const span = { x0: -40, y0: -900, x1: 130, y1: 80 };
  expect(penRoom(span, box(20, 50, 100, 20), { w: 800, h: 600 }, box(8, 8, 784, 584))).toEqual({
    dx: 40,
    dy: 0,
    bounds: box(60, 8, 730, 584),
  });
});

test.each([
  { name: "left of a target", bounds: box(500, 300, 40, 20), expected: box(450, 290, 40, 40) },
  { name: "right of one in the corner", bounds: box(4, 4, 40, 20), expected: box(54, 0, 40, 40) },
])("actStandSpot stands $name", ({ bounds, expected }) => {
  const body = box(-40, -36, 40, 40);
  const tip = { x: bounds.x + 20, y: bounds.y + 10 };
  expect(translateBox(body, actStandSpot({ ...screen, k: 1, tip, bounds, body }))).toEqual(
    expected,
  );
});

test("anchorPointsToTarget aims at the outline, and drops the point without one", () => {
  const anchored: ShownBeat = { kind: "point", anchor: "target", label: "here" };
  const free: ShownBeat = { kind: "point", x: 1, y: 2, label: "" };
  const coords = [[10, 10] as const, [21, 30] as const];
  const outline = { kind: "shape", shape: "rect", coords, label: "", __grounded: true } as const;
  expect(anchorPointsToTarget([anchored, outline])[0]).toMatchObject({ x: 16, y: 20 });
  const placeholder = { ...outline, __unresolvedPlaceholder: true } as const;
  expect(anchorPointsToTarget([anchored, placeholder, free])).toEqual([placeholder, free]);
});

describe("a label on other labels", () => {
  const label = box(0, 100, 50, 20);
  const at = (...tops: number[]) => tops.map((y) => box(10, y, 50, 20));

  test.each([
    { name: "stays in clear air", boxes: at(200), expected: 0 },
    { name: "steps down first", boxes: at(100), expected: 30 },
    { name: "steps up when down is taken", boxes: at(100, 130), expected: -30 },
    { name: "stays in the bounds", boxes: at(100), bounds: box(0, 0, 99, 125), expected: -30 },
  ])("nudgeInkBox $name", ({ boxes, bounds, expected }) => {
    expect(nudgeInkBox(label, boxes, 30, bounds)).toBe(expected);
  });

  test.each([
    { name: "goes below the column", bounds: box(0, 0, 99, 400), expected: 54.4 },
    { name: "goes above it", bounds: box(0, 0, 99, 160), expected: -54.4 },
    { name: "stays when it is full", bounds: box(0, 60, 99, 100), expected: 0 },
  ])("advanceSaturatedLabel $name", ({ bounds, expected }) => {
    expect(advanceSaturatedLabel(label, at(70, 100, 130), bounds, 4.4)).toBeCloseTo(expected);
  });
});

test("a flight rises by half its lift, which is capped", () => {
  expect(computeBezierPosition(0, 100, 100, 100, 0.5)).toEqual({ x: 50, y: 90 });
  expect(computeBezierPosition(0, 100, 500, 100, 0.5)).toEqual({ x: 250, y: 60 });
  expect(arcPointAt(0.1, 7, 0.3, 9.9, 33, 1)).toEqual({ x: 0.3, y: 9.9 });
});
