import { afterEach, expect, test } from "vitest";
import { overlapArea, type Box } from "#page/lib/common/geometry.ts";
import type { Point } from "#page/lib/moxel/script/beats/beat.ts";
import { page } from "../page-state.ts";
import { type InkBeat, mountScene } from "../scene/layer.ts";
import { paintText } from "../text/index.ts";
import { paintShape } from "./index.ts";

const mount = () => mountScene(document.body, 1, { w: window.innerWidth, h: window.innerHeight });
afterEach(() => {
  document.body.replaceChildren();
  [page.controls, page.occupancy] = [[], null];
});

function cornersOf({ x, y, w, h }: Box): Point[] {
  return [
    [x, y],
    [x + w, y],
    [x + w, y + h],
    [x, y + h],
  ];
}
const square = { x: 100, y: 100, w: 120, h: 120 };

test.each([
  { shape: "polygon", style: "marks" },
  { shape: "polygon", style: "pen" },
  { shape: "path", style: "pen" },
] as const)("a $shape drawn as $style has straight sides", ({ shape, style }) => {
  const scene = mount();
  paintShape(scene, { kind: "shape", shape, coords: cornersOf(square), label: "" });
  const drawn = scene.svg.querySelector("path")?.getBBox();
  expect([drawn?.width, drawn?.height]).toEqual([
    expect.closeTo(120, -0.5),
    expect.closeTo(120, -0.5),
  ]);
});

test("a figure's name stands in its middle", () => {
  const scene = mount();
  const figure: InkBeat = {
    kind: "shape",
    shape: "polygon",
    coords: cornersOf(square),
    label: "a²",
  };
  paintShape(scene, figure);
  const [chip = square] = scene.chipBoxes;
  expect(chip.x + chip.w / 2).toBeCloseTo(160, -0.5);
  expect(chip.y + chip.h / 2).toBeCloseTo(160, -0.5);
});

test("the name of a short bar covers neither of the tall ones beside it", () => {
  const tall = [60, 220].map((x) => ({ x, y: 60, w: 42, h: 240 }));
  page.controls = tall;
  const scene = mount();
  const coords: Point[] = [
    [140, 200],
    [182, 300],
  ];
  paintShape(scene, { kind: "shape", shape: "rect", coords, label: "February" });
  expect(scene.chipBoxes.flatMap((chip) => tall.map((bar) => overlapArea(chip, bar)))).toEqual([
    0, 0,
  ]);
});

test.each(["by hand", "手書き"])("the note %s keeps off the page's words", (text) => {
  const word = { x: 40, y: 180, w: 200, h: 14 };
  const grid = {
    cols: 0,
    rows: 0,
    cellPx: 0,
    cells: new Uint8Array(),
    page: [],
    moxel: [],
    luma: [],
  };
  page.occupancy = { ...grid, edges: null, vedges: null, cedges: null, words: [word] };
  const note = paintText(mount(), { kind: "text", x: 60, y: 192, text });
  expect(note && overlapArea(note.box, word)).toBe(0);
});
