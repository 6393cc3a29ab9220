import { expect, test } from "vitest";
import { pageMapOf } from "#dev/test-kit/page/page-map.ts";
import { shape } from "#dev/test-kit/page/shape-beat.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import type { MarkBeat } from "#page/lib/moxel/ink/mark-kit/index.ts";
import { chipAnchor } from "./anchor.ts";
import { namesOwnLine, pillOf } from "./naming.ts";
import { labelOneShade } from "./surface-shade.ts";

const box = (x: number, y: number, w: number, h: number): Box => ({ x, y, w, h });
const ring = shape("circle", [100, 100], [110, 100]);
const arrow = shape("arrow", [5, 90], [50, 30]);

test.each<{ name: string; beat: MarkBeat; x: number; y: number }>([
  { name: "a free ring at its floor", beat: ring, x: 142.6, y: 57.4 },
  { name: "a kit ring at its own radius", beat: { ...ring, crisp: true }, x: 107.1, y: 92.9 },
  { name: "a box at its corner", beat: shape("rect", [10, 50], [90, 20]), x: 90, y: 20 },
  {
    name: "a polygon at its top right",
    beat: shape("polygon", [0, 0], [10, 0], [10, 10]),
    x: 10,
    y: 0,
  },
  { name: "an arrow at its tip", beat: arrow, x: 50, y: 30 },
  {
    name: "a menu's arrow at its tail",
    beat: { ...ring, shape: "group", __menu: true, box: box(0, 0, 9, 9), parts: [arrow] },
    x: 5,
    y: 90,
  },
])("a label hangs from $name", ({ beat, x, y }) => {
  expect(chipAnchor(beat, 2)).toEqual({ x: expect.closeTo(x), y: expect.closeTo(y) });
});

test.each([
  { name: "across a step", rows: [40, 240, 240], y: 110, h: 20, expected: false },
  { name: "ending on a step", rows: [40, 240, 240], y: 100, h: 20, expected: true },
  { name: "across an edge inside a row", rows: [25, 32, 38], y: 129, h: 0.5, expected: false },
  { name: "just under that edge", rows: [25, 32, 38], y: 129.5, h: 20, expected: true },
  { name: "across a faint change", rows: [240, 244, 244], y: 110, h: 20, expected: true },
])("a label $name: one shade is $expected", ({ rows, y, h, expected }) => {
  const map = pageMapOf({ lumaAt: (_, row) => rows[Math.sign(row - 6) + 1] ?? 0 });
  expect(labelOneShade(map, box(100, y, 70, h))).toBe(expected);
});

test.each([
  { name: "grows while edges are unread", edges: null, expected: box(0, 90, 50, 36) },
  { name: "is the word itself without edges", edges: [], expected: box(0, 100, 50, 16) },
  {
    name: "reaches the rims around the word",
    edges: [box(-9, 93, 70, 1), box(-9, 122, 70, 2), box(-9, 160, 70, 0)],
    expected: box(0, 93, 50, 31),
  },
])("a word's pill $name", ({ edges, expected }) => {
  expect(pillOf(box(0, 100, 50, 16), { k: 1, lineH: 20, edges })).toEqual(expected);
});

test.each([
  {
    name: "level with its line",
    chip: box(106, 98, 60, 24),
    rival: box(0, 140, 200, 20),
    is: true,
  },
  {
    name: "close over the next line",
    chip: box(106, 98, 60, 24),
    rival: box(0, 128, 200, 20),
    is: false,
  },
  {
    name: "between two items of a row",
    chip: box(106, 98, 60, 24),
    rival: box(170, 100, 40, 20),
    is: false,
  },
  {
    name: "nearer the line below",
    chip: box(0, 136, 60, 24),
    rival: box(0, 172, 200, 20),
    is: false,
  },
])("a label $name: unambiguous is $is", ({ chip, rival, is }) => {
  const rivals = [{ line: rival, face: rival }];
  expect(namesOwnLine(chip, { lineH: 20, own: [box(0, 100, 100, 20)], rivals })).toBe(is);
});
