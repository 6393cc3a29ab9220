import { afterEach, expect, test } from "vitest";
import { pageMapOf } from "#dev/test-kit/page/page-map.ts";
import {
  type Box,
  containsBox,
  cornersOf,
  growBox,
  overlapArea,
  rectToBox,
  unionOf,
} from "#page/lib/common/geometry.ts";
import { KINDS, markFor, type MarkKind } from "#page/lib/moxel/ink/mark-kit/index.ts";
import type { Point } from "#page/lib/moxel/script/beats/beat.ts";
import { coveredArea } from "../geometry/boxes.ts";
import { page } from "../page-state.ts";
import { drawCursorArrow } from "../paint/cursor-arrow.ts";
import { isLevel } from "../paint/label-chips/naming.ts";
import { fitOwnInkMark, planSceneInk } from "../paint/page-fit.ts";
import { type InkBeat, mountScene, type SceneLayer } from "../scene/layer.ts";
import { paintText } from "../text/index.ts";
import { noteLeader } from "../text/note-leader.ts";
import { paintShape } from "./index.ts";

const mount = () => mountScene(document.body, 1, { w: window.innerWidth, h: window.innerHeight });
afterEach(() => {
  document.body.replaceChildren();
  [page.controls, page.occupancy] = [[], null];
});

const square = { x: 100, y: 100, w: 120, h: 120 };

test.each(["polygon", "path"] as const)("a free %s keeps its corners", (shape) => {
  const scene = mount();
  paintShape(scene, { kind: "shape", shape, coords: cornersOf(square), label: "" });
  const drawn = scene.svg.querySelector("path")?.getBBox();
  expect([drawn?.width, drawn?.height]).toEqual([
    expect.closeTo(120, -0.5),
    expect.closeTo(120, -0.5),
  ]);
});

test("a figure's name stands in its middle, without a leader", () => {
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
  expect(scene.svg.querySelector(".moxel-ink-chip path")).toBeNull();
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
  page.occupancy = pageMapOf({ words: [word] });
  const note = paintText(mount(), { kind: "text", x: 60, y: 192, text });
  expect(note && overlapArea(note.box, word)).toBe(0);
});

const coral = { k: 1, color: "coral" } as const;
function kitMark(kind: MarkKind, box: Box, label = "", step?: number): InkBeat {
  const mark = markFor({ box, label }, { ...coral, kind, ...(step ? { step } : {}) });
  if (!mark) throw new Error(`no ${kind}`);
  return mark;
}
function play(...beats: InkBeat[]): SceneLayer {
  const scene = mount();
  planSceneInk(scene, beats);
  for (const beat of beats) paintShape(scene, fitOwnInkMark(scene, beat));
  return scene;
}
function drawnBox({ svg }: SceneLayer, selector: string): Box {
  const element = svg.querySelector<SVGGraphicsElement>(selector);
  if (!element) throw new Error(`no ${selector}`);
  return rectToBox(element.getBBox());
}

test.each(KINDS)("a %s is painted by hand and clean, with its label", (kind) => {
  for (const cleanInk of [false, true]) {
    const scene = mount();
    scene.look.cleanInk = cleanInk;
    paintShape(scene, kitMark(kind, { x: 150, y: 150, w: 60, h: 20 }, "this"));
    const hasCleanForm = !["pin", "badge", "snip"].includes(kind);
    expect(scene.svg.querySelectorAll(".moxel-mark").length).toBe(1);
    expect(!!scene.svg.querySelector(".moxel-mark-clean")).toBe(cleanInk && hasCleanForm);
    expect(scene.svg.querySelector(".moxel-ink-chip")?.textContent).toBe("this");
  }
});

test("a clean ring and its badge share the ink that reads on the page", () => {
  page.occupancy = pageMapOf({ lumaAt: () => 30 });
  const { svg } = play(kitMark("box", square, "", 2));
  expect(svg.querySelector(".moxel-mark-clean-line")?.getAttribute("stroke")).toBe("#F5F5F2");
  expect(svg.querySelector(".moxel-mark-dot")?.getAttribute("fill")).toBe("#F5F5F2");
});

test.each([
  { surface: "an unknown page", ink: "#F5F5F2", edge: "rgb(38, 38, 36)" },
  { surface: "a dark page", luma: 30, ink: "#F5F5F2", edge: "rgb(38, 38, 36)" },
  { surface: "a white page", luma: 250, ink: "#262624", edge: "rgb(245, 245, 242)" },
  {
    surface: "a dialog over a white page",
    luma: 250,
    isNew: true,
    ink: "#F5F5F2",
    edge: "rgb(38, 38, 36)",
  },
])("a clean ring on $surface has an edge in the other ink", ({ luma, isNew, ink, edge }) => {
  if (luma !== undefined) page.occupancy = pageMapOf({ lumaAt: () => luma });
  const scene = mount();
  scene.look.cleanInk = true;
  paintShape(scene, { ...kitMark("box", square, ""), ...(isNew && { __onNewSurface: true }) });
  const ring = scene.svg.querySelector(".moxel-mark-clean") ?? expect.fail();
  expect(ring.querySelector(".moxel-mark-clean-line")?.getAttribute("stroke")).toBe(ink);
  expect(getComputedStyle(ring).filter).toContain(`drop-shadow(${edge}`);
});

test("what cannot be drawn gets no label and blocks nothing", () => {
  const coords = cornersOf(square).slice(0, 2);
  const scene = play({ kind: "shape", shape: "polygon", coords, label: "nothing" });
  expect([scene.svg.childElementCount, scene.strokeBoxes]).toEqual([0, []]);
});

test("a tiny free ring is enlarged, and its obstacles follow the painted line", () => {
  const coords = cornersOf({ x: 200, y: 200, w: 5, h: 0 }).slice(0, 2);
  const scene = play({ kind: "shape", shape: "circle", coords, label: "" });
  expect(drawnBox(scene, ".moxel-pen-line").w).toBeCloseTo(60, -0.7);
  expect(unionOf(scene.strokeBoxes)?.w).toBe(80);
});

test.each([
  { how: "reported", isReported: true },
  { how: "seen in the capture", vedges: [{ x: 193, y: 204, w: 0, h: 22 }] },
  { how: "too pale to be seen but for its title", words: [{ x: 147, y: 209, w: 32, h: 12 }] },
])("a ring keeps off the next button, $how", ({ isReported, vedges = [], words = [] }) => {
  const save = { x: 200, y: 200, w: 60, h: 30 };
  const cancel = { ...save, x: 133 };
  page.occupancy = pageMapOf({ words, edges: [], vedges });
  page.controls = isReported ? [save, cancel] : [];
  const ring = drawnBox(play(kitMark("pill", save)), ".moxel-mark-line");
  expect(containsBox(ring, save)).toBe(true);
  expect(overlapArea(growBox(ring, 3), cancel)).toBe(0);
});

test("in a list, each label is level with its own item", () => {
  const items = [140, 90, 120, 60, 110].map((w, i) => ({ x: 30, y: 60 + 30 * i, w, h: 14 }));
  page.occupancy = pageMapOf({ words: items, edges: [] });
  const marked = items.filter((_, i) => i % 2 === 1);
  const { chipBoxes } = play(...marked.map((item) => kitMark("underline", item, "here")));
  expect(chipBoxes.map((chip) => items.findIndex((item) => isLevel(chip, item)))).toEqual([1, 3]);
  expect(chipBoxes.map((chip) => coveredArea(chip, items))).toEqual([0, 0]);
});

test.each([
  { name: "a measured edge", map: { edges: [], vedges: [{ x: 280, y: 0, w: 1, h: 400 }] } },
  { name: "a dark pane's side", map: { lumaAt: (column: number) => (column < 14 ? 250 : 40) } },
])("a label does not straddle $name", ({ map }) => {
  page.occupancy = pageMapOf({ words: [], ...map });
  const [chip = square] = play(
    kitMark("box", { x: 200, y: 200, w: 60, h: 24 }, "Save it"),
  ).chipBoxes;
  expect(chip.x + chip.w).toBeLessThan(200);
});

test("a note's leader takes the gap between two lines instead of crossing them", () => {
  const words = [192, 214].map((y) => ({ x: 90, y, w: 140, h: 14 }));
  page.occupancy = pageMapOf({ words });
  const leader = noteLeader(mount(), { x: 260, y: 190, w: 80, h: 24 }, { x: 70, y: 208 });
  expect(leader?.coords.at(-1)).toEqual([76, 210]);
});

test("the pointer's arrow clears the pointer and stops at the ring, or is left out", () => {
  const scene = mount();
  const coords = cornersOf({ x: 150, y: 50, w: 40, h: 0 }).slice(0, 2);
  const ring: InkBeat = { kind: "shape", shape: "circle", coords, label: "" };
  drawCursorArrow(scene, { x: 100, y: 50 }, { x: 150, y: 50 }, ring);
  expect(scene.svg.childElementCount).toBe(0);
  drawCursorArrow(scene, { x: 50, y: 50 }, { x: 150, y: 50 }, ring);
  expect(drawnBox(scene, ".moxel-cursor-arrow path")).toMatchObject({ x: 72, w: 30 });
});
