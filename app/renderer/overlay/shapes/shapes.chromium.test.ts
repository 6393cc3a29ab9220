import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { pageMapOf } from "#dev/test-kit/page/page-map.ts";
import { shape } from "#dev/test-kit/page/shape-beat.ts";
import {
  type Box,
  boxCenter,
  boxesIntersect,
  containsBox,
  cornersOf,
  growBox,
  overlapArea,
  type Pair,
  rectToBox,
  unionOf,
} from "#page/lib/common/geometry.ts";
import { KINDS, markFor, type MarkKind } from "#page/lib/moxel/ink/mark-kit/index.ts";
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
  [page.controls, page.occupancy, page.showLane] = [[], null, ""];
});

const square = { x: 100, y: 100, w: 120, h: 120 };

test.each(["polygon", "path"] as const)("a free %s keeps its corners", (kind) => {
  const scene = mount();
  paintShape(scene, shape(kind, ...cornersOf(square)));
  const drawn = scene.svg.querySelector("path")?.getBBox();
  expect([drawn?.width, drawn?.height]).toEqual([
    expect.closeTo(120, -0.5),
    expect.closeTo(120, -0.5),
  ]);
});

test("a figure's name stands in its middle, without a leader", () => {
  const scene = mount();
  paintShape(scene, { ...shape("polygon", ...cornersOf(square)), label: "a²" });
  const [chip = square] = scene.chipBoxes;
  expect(chip.x + chip.w / 2).toBeCloseTo(160, -0.5);
  expect(chip.y + chip.h / 2).toBeCloseTo(160, -0.5);
  expect(scene.svg.querySelector(".moxel-ink-chip path")).toBeNull();
});

test("the name of a short bar covers neither of the tall ones beside it", () => {
  const tall = [60, 220].map((x) => ({ x, y: 60, w: 42, h: 240 }));
  page.controls = tall;
  const scene = mount();
  paintShape(scene, { ...shape("rect", [140, 200], [182, 300]), label: "February" });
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
  const scene = play({ ...shape("polygon", [100, 100], [220, 100]), label: "nothing" });
  expect([scene.svg.childElementCount, scene.strokeBoxes]).toEqual([0, []]);
});

test("a tiny free ring is enlarged, and its obstacles follow the painted line", () => {
  const scene = play(shape("circle", [200, 200], [205, 200]));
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
  const ring = shape("circle", [150, 50], [190, 50]);
  drawCursorArrow(scene, { x: 100, y: 50 }, { x: 150, y: 50 }, ring);
  expect(scene.svg.childElementCount).toBe(0);
  drawCursorArrow(scene, { x: 50, y: 50 }, { x: 150, y: 50 }, ring);
  expect(drawnBox(scene, ".moxel-cursor-arrow path")).toMatchObject({ x: 72, w: 30 });
});

describe("in a lesson", () => {
  beforeEach(() => {
    page.showLane = "teach";
    page.occupancy = pageMapOf({ words: [], edges: [] }); // an empty sheet
  });
  const named = (kind: InkBeat["shape"], label: string, ...coords: Pair[]): InkBeat => ({
    ...shape(kind, ...coords),
    label,
  });
  const browser = named("rect", "Browser", [60, 90], [220, 150]);

  test.each([
    { what: "box", figure: browser },
    { what: "ellipse", figure: named("ellipse", "Browser", [140, 120], [90, 35]) },
    { what: "ring", figure: named("circle", "Browser", [140, 120], [205, 120]) },
    {
      what: "box over a control that is wider than its words",
      figure: browser,
      controls: [{ x: 0, y: 100, w: innerWidth, h: 30 }],
    },
  ])("the name of a drawn $what stands in its middle", ({ figure, controls = [] }) => {
    page.controls = controls;
    const [name] = play(figure).chipBoxes;
    const { x, y } = boxCenter(name ?? expect.fail("no name"));
    expect(Math.hypot(x - 140, y - 120)).toBeLessThan(3);
  });

  test.each([
    { name: "fits between the boxes", gap: 120 },
    { name: "is wider than the gap", gap: 60 },
  ])("the name of an arrow stands at its middle, also if it $name", ({ gap }) => {
    const [left, right] = [100, 100 + gap];
    const [, request] = play(
      named("rect", "Browser", [10, 90], [left, 160]),
      named("arrow", "request", [left + 5, 125], [right - 5, 125]),
      named("rect", "Server", [right, 90], [right + 140, 160]),
    ).chipBoxes;
    const name = request ?? expect.fail("no name");
    expect(Math.abs(boxCenter(name).x - (left + right) / 2)).toBeLessThan(gap / 4);
    expect(boxesIntersect(name, { x: right, y: 90, w: 140, h: 70 })).toBe(false);
  });

  test.each([
    { what: "the axis of a graph", from: [200, 400], to: [200, 100] },
    { what: "the weight of a block", from: [300, 100], to: [300, 210] },
  ] as const)("$what is drawn straight", ({ from, to }) => {
    const shaft = drawnBox(play(shape("arrow", from, to)), "path");
    expect(shaft.w).toBeLessThan(0.03 * shaft.h);
  });
});
