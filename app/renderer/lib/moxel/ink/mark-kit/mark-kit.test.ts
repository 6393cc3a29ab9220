/*
 * Pins down what the kit decides and where its marks land, going through the folder's public index
 * and never painting. A table feeds chooseKind boxes that each fall on one side of a threshold, at
 * two display scales. The later tests call markFor, which chooses, builds and finishes in one go,
 * and compare exact coordinates, so a changed margin in the builders shows up here. The tests
 * share just two constant helpers and can run in any order.
 */
import { expect, test } from "vitest";
import { boxOf } from "#page/lib/common/geometry.ts";
import {
  chooseKind,
  KINDS,
  type MarkContext,
  markFor,
  type MarkKind,
  pointerMark,
  roundRect,
  type Target,
} from "./index.ts";

const screen = { w: 1440, h: 900 };
/**
 * The corner stays clear of the screen's edges; chooseKind reads only width and height, but
 * markFor's results depend on the position too.
 */
const at = (w: number, h: number) => ({ x: 300, y: 200, w, h });

test.each<{ said: string; target: Target; context?: MarkContext; kind: MarkKind }>([
  { said: "nothing to mark", target: {}, kind: "pin" },
  { said: "a round button", target: { box: at(32, 30), role: "AXButton" }, kind: "ring" },
  { said: "a large square one", target: { box: at(90, 90), role: "AXButton" }, kind: "box" },
  { said: "a usual button", target: { box: at(62, 28), role: "AXButton" }, kind: "oval" },
  { said: "a wide one", target: { box: at(130, 28), role: "AXButton" }, kind: "pill" },
  { said: "a link", target: { box: at(90, 14), role: "AXLink" }, kind: "underline" },
  {
    said: "a link to read",
    target: { box: at(90, 14), role: "AXLink" },
    context: { intent: "read" },
    kind: "highlight",
  },
  { said: "a field", target: { box: at(260, 28), role: "AXTextField" }, kind: "box" },
  { said: "a thin row", target: { box: at(900, 12), role: "AXRow" }, kind: "box" },
  { said: "a thin slider", target: { box: at(160, 8), role: "AXSlider" }, kind: "bracket" },
  { said: "a panel", target: { box: at(300, 500), role: "AXGroup" }, kind: "corners" },
  { said: "a splitter", target: { box: at(6, 500), role: "AXSplitter" }, kind: "strip" },
  { said: "a tiny thing", target: { box: at(6, 5), role: "AXImage" }, kind: "pin" },
  {
    said: "a button cut off by the screen",
    target: { box: at(40, 28), role: "AXButton" },
    context: { clipped: true },
    kind: "arrow",
  },
  {
    said: "a cut-off button to keep off",
    target: { box: at(40, 28), role: "AXButton" },
    context: { clipped: true, intent: "warn" },
    kind: "cross",
  },
  { said: "a compact unknown", target: { box: at(60, 50) }, kind: "ring" },
  {
    said: "the same, cut off",
    target: { box: at(60, 50) },
    context: { clipped: true },
    kind: "ring",
  },
  { said: "a longish unknown", target: { box: at(68, 40) }, kind: "box" },
])("$said gets: $kind", ({ target, context, kind }) => {
  expect(chooseKind(target, { viewBox: screen, ...context })).toBe(kind);
  // twice the pixels, twice the scale: the same thing
  const { box } = target;
  if (!box) return;
  // The screen doubles along with the box, so the share of its area is unchanged as well as the
  // size in points.
  const doubled = { ...target, box: { x: 600, y: 400, w: 2 * box.w, h: 2 * box.h } };
  const retina = { viewBox: { w: 2880, h: 1800 }, k: 2, ...context };
  expect(chooseKind(doubled, retina)).toBe(kind);
});

test("every kind draws its own soft form and records what it marks", () => {
  for (const kind of KINDS) {
    const box = at(80, 28);
    // A step of NaN is not finite, so no badge joins the parts and only the kind itself is
    // examined.
    const mark = markFor({ box, label: "Send" }, { kind, viewBox: screen, step: NaN });
    expect(mark).toMatchObject({ mark: kind, box, center: { x: 340, y: 214 }, label: "Send" });
    // A mark of one part comes back without a group around it, so the mark itself is then checked.
    for (const part of mark?.parts ?? [mark]) {
      expect(part).toMatchObject({ crisp: true, handles: [] });
      if (part?.shape === "rect") expect(part.rx).toBeGreaterThan(0);
    }
  }
});

test("a step's number stands on the mark, and a badge asked for by name gets only one", () => {
  const box = at(80, 28);
  const ring = markFor({ box }, { kind: "ring", intent: "warn", step: 2, viewBox: screen });
  expect(ring).toMatchObject({ shape: "group", mark: "ring", __step: 2, __askedMark: "ring", box });
  expect(ring?.parts?.map(({ shape }) => shape)).toEqual(["circle", "dot"]);
  // The badge sits 4 pixels up and left of the box's corner at 300, 200.
  expect(ring?.parts?.[1]).toMatchObject({ coords: [[296, 196]], number: 2 });

  // The badge is already the mark here, so markFor does not add a second; one part means no group.
  expect(markFor({ box }, { kind: "badge", step: 2 })?.parts).toBeUndefined();
  expect(markFor({ box }, { kind: "sparkle", viewBox: screen })?.__askedMark).toBeUndefined();
});

test("in the menu bar only an arrow from below can be seen, and beside an open menu one from its side", () => {
  const icon = { x: 900, y: 4, w: 20, h: 16 };
  const status = markFor({ box: icon }, { kind: "ring", menuBar: 26, viewBox: screen, step: 1 });
  const [arrow, badge] = status?.parts ?? [];
  const [tail, tip] = arrow?.coords ?? [];
  expect(status).toMatchObject({ mark: "arrow", __menu: true, __askedMark: "ring", box: icon });
  // The box is first stretched to the bar's lower edge at 26, and the tip stops 8 below that,
  // under the icon's middle at 900 + 10.
  expect(tip).toEqual([910, 34]);
  // markFor passes a box 6 left of the tail and 14 below it, and the badge's own offset of 4 turns
  // that into 10 and 10.
  expect(badge?.coords).toEqual([[(tail?.[0] ?? 0) - 10, (tail?.[1] ?? 0) + 10]]);

  const item = { box: { x: 40, y: 120, w: 200, h: 24 }, role: "AXMenuItem" };
  const entry = markFor(item, { menuBar: 26, viewBox: screen });
  expect(entry).toMatchObject({ mark: "arrow", __menu: true });
  expect(entry?.coords[1]).toEqual([252, 132]);
  // With no menu bar height the item counts as an ordinary row.
  expect(markFor(item, { viewBox: screen })).toMatchObject({ mark: "box" });
});

test("a loop around something at the screen's edge stays on the screen", () => {
  const row = { x: 0, y: 300, w: 1440, h: 30 };
  const mark = markFor({ box: row, role: "AXRow" }, { viewBox: screen });
  const loop = boxOf(mark?.coords ?? []);
  expect(loop?.x).toBeGreaterThan(0);
  expect((loop?.x ?? 0) + (loop?.w ?? 0)).toBeLessThan(1440);
});

test.each([
  { r: 99, first: [90, 0] },
  { r: -3, first: [100, 0] },
])("a rounded outline of radius $r is closed and starts at its top right", ({ r, first }) => {
  const outline = roundRect(0, 0, 100, 20, r);
  // The count holds even when the radius is cut to half the height, 10, or raised to 0.
  expect(outline).toHaveLength(29);
  expect(outline[0]).toEqual(first);
  // The hand-drawn box relies on this repeat: it drops the last point when dividing the outline.
  expect(outline.at(-1)).toEqual(first);
});

test("the pointer's tip lies on the click point, in the skin's colour or turquoise", () => {
  expect(pointerMark([NaN, 4])).toBeNull();
  const pointer = pointerMark([100, 50], { k: 2, skin: "plaid" });
  expect(pointer).toMatchObject({ fill: "#3DDFCF", edgeW: 6.4, lineW: 9.6 });
  expect(pointer?.outline[0]).toEqual([100, 50]);
  expect(pointer?.box).toMatchObject({ x: 100, y: 50 });
});
