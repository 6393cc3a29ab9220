import { describe, expect, test } from "vitest";
import { shape } from "#dev/test-kit/page/shape-beat.ts";
import { containsPoint, unionOf } from "#page/lib/common/geometry.ts";
import type { MarkBeat } from "#page/lib/moxel/ink/mark-kit/index.ts";
import type { TextBeat } from "#page/lib/moxel/script/beats/beat.ts";
import { estInkTextBoxes, fitMarkToInk, ownInkMarks, ownInkMarkTargets } from "./own-ink.ts";
import { shapeAnchorPoint, strokeBoxesForShape, strokeBoxesFromBeats } from "./shape-boxes.ts";

const note = (x: number, y: number, text: string): TextBeat => ({ kind: "text", x, y, text });
const ring = shape("circle", [200, 200], [220, 200]);
const line = shape("path", [0, 0], [100, 0]);

test.each<{ name: string; beat: MarkBeat; height: number | undefined }>([
  { name: "a small free ring is raised to the floor", beat: ring, height: 140 },
  { name: "a grounded ring keeps its radius", beat: { ...ring, __grounded: true }, height: 60 },
  { name: "a halo widens a dot", beat: { ...shape("dot", [5, 5]), halo: 1 }, height: 50.8 },
  {
    name: "a marker is as tall as its nib",
    beat: { ...line, style: "marker", width: 40 },
    height: 40,
  },
  { name: "a group is its parts", beat: { ...ring, shape: "group", parts: [line] }, height: 20 },
  { name: "two corners make no polygon", beat: { ...line, shape: "polygon" }, height: undefined },
  { name: "a flat ellipse has no ink", beat: shape("ellipse", [9, 9], [50, 0]), height: undefined },
])("obstacles: $name", ({ beat, height }) => {
  const around = unionOf(strokeBoxesForShape(beat));
  expect(around?.h).toEqual(height && expect.closeTo(height));
});

test("obstacles cover a slanted side closely and leave the inside free", () => {
  const boxes = strokeBoxesForShape(shape("polygon", [0, 0], [0, 300], [400, 0]));
  const isBlocked = (x: number, y: number) => boxes.some((box) => containsPoint(box, { x, y }));
  for (let t = 0; t <= 1; t += 1 / 64) expect(isBlocked(400 * t + 5, 300 * (1 - t) + 7)).toBe(true);
  expect([isBlocked(100, 100), isBlocked(230, 180)]).toEqual([false, false]);
});

test("a figure's rings keep their radius, and a failing fit leaves the beat as written", () => {
  const fitOf = () => {
    throw new Error("no fit");
  };
  expect(unionOf(strokeBoxesFromBeats([ring, ring, ring], { lane: "teach", fitOf }))?.w).toBe(60);
  expect(unionOf(strokeBoxesFromBeats([ring], { lane: "teach", k: 1 }))?.w).toBe(80);
});

test.each([
  { beat: shape("path", [0, 0], [9, 0], [9, 9], [0, 0]), x: 6, y: 3 },
  { beat: shape("arrow", [0, 0], [30, 40]), x: 30, y: 40 },
  { beat: shape("ellipse", [50, 60], [10, 5]), x: 50, y: 60 },
  { beat: shape("rect", [10, 10], [50, 30]), x: 30, y: 20 },
  { beat: { ...line, center: { x: 1, y: 2 } }, x: 1, y: 2 },
])("the anchor of a $beat.shape is at $x, $y", ({ beat, x, y }) => {
  expect(shapeAnchorPoint(beat)).toEqual({ x, y });
});

describe("a mark on the scene's own writing", () => {
  const lines = [note(100, 100, "a + b = c"), note(100, 130, "c − b = a"), note(400, 100, "ab")];
  const boxed = shape("rect", [95, 126], [215, 158]);

  test.each([
    { name: "claims its own line only", mark: boxed, expected: [1] },
    { name: "is not off centre", mark: shape("circle", [437.4, 93], [467.4, 93]), expected: [] },
    { name: "is not loose", mark: shape("circle", [412, 93], [452, 93]), expected: [] },
    { name: "is not grounded", mark: { ...boxed, __grounded: true }, expected: [] },
  ])("$name", ({ mark, expected }) => {
    expect(ownInkMarkTargets(mark, lines)).toEqual(expected);
  });

  test("comes after the writing", () => {
    expect([ownInkMarks([...lines, boxed]).size, ownInkMarks([boxed, ...lines]).size]).toEqual([
      1, 0,
    ]);
  });

  test("is redrawn through the corners of the painted lines", () => {
    const { coords } = fitMarkToInk(ring, [{ x: 0, y: 0, w: 100, h: 22 }]);
    expect(coords.flat()).toEqual(
      [50, 11, 50 + Math.hypot(116, 31.4) / 2, 11].map((value) => expect.closeTo(value)),
    );
  });
});

test("a blank note has no estimated box, and a long one is cut", () => {
  const boxes = estInkTextBoxes([note(0, 50, "  "), note(0, 50, "x".repeat(200))], 2);
  expect(boxes).toMatchObject([{ y: 6, w: expect.closeTo(80 * 44 * 0.55) }]);
});
