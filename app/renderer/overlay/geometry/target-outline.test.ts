/*
 * Checks which elements earn a mark and which are refused or given a simpler one. Sizes are chosen
 * around the area limits of a 2000 by 1000 screen, and the menu bar's height is passed in so that
 * nothing is measured from the page.
 */
import { expect, test } from "vitest";
import { pointRingBeat, scenesDraw, targetOutlineBeat } from "./target-outline.ts";

const viewBox = { w: 2000, h: 1000 };

// The limit is 0.35 of 2,000,000, or 700,000. The window covers 800,000 and is declined, while the
// cut element keeps 2000 - 1900 = 100 across and covers only 90,000.
test.each([
  { name: "cuts an element at the screen's edge", x: 1900, w: 3000, h: 900, visible: 100 },
  { name: "declines one off the screen", x: 2000, w: 50, h: 50, visible: undefined },
  { name: "declines a window", x: 0, w: 1000, h: 800, visible: undefined },
])("targetOutlineBeat $name", ({ x, w, h, visible }) => {
  const options = { label: "", viewBox, k: 2, menuBar: 0 };
  expect(targetOutlineBeat({ bounds: { x, y: 60, w, h } }, options)?.box?.w).toBe(visible);
});

// The box starts at 900 - 1600 / 2 = 100 and 300 - 60 / 2 = 270. Its 96,000 is under the pointing
// limit of 360,000 despite the width.
test("a point takes its element's mark, centred on the point", () => {
  const point = { x: 900, y: 300, bounds: { w: 1600, h: 60 }, label: " Address " };
  const box = { x: 100, y: 270, w: 1600, h: 60 };
  expect(pointRingBeat(point, 2, viewBox, 48)).toMatchObject({ box, label: "Address" });
});

// At 400,000 the giant is over that limit, so it gets a ring with radius 34 * 2 = 68. The second
// point lies at y 10, inside the 48 high bar.
test("a guess or a giant element takes a plain ring, or an arrow in the menu bar", () => {
  const giant = { x: 500, y: 60, bounds: { w: 800, h: 500 }, label: "Window" };
  const ring = pointRingBeat(giant, 2, viewBox, 48);
  expect([ring.shape, ring.label, ring.coords[1]]).toEqual(["circle", "", [568, 60]]);
  const arrow = pointRingBeat({ x: 500, y: 10, label: "File" }, 2, viewBox, 48);
  expect([arrow.shape, arrow.label, arrow.mark]).toEqual(["arrow", "", undefined]);
});

test("speech and a point at nothing draw nothing", () => {
  const spoken = [{ kind: "narrate" }, { kind: "msg" }, { kind: "point", none: true }] as const;
  expect(scenesDraw([{ beats: spoken }])).toBe(false);
  expect(scenesDraw([{ beats: spoken }, { beats: [{ kind: "target" }] }])).toBe(true);
});
