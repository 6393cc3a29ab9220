import { afterEach, expect, test } from "vitest";
import { pageMapOf } from "#dev/test-kit/page/page-map.ts";
import { type Box, boxCenter, boxesIntersect, type Pair } from "#page/lib/common/geometry.ts";
import { page } from "../page-state.ts";
import { fitOwnInkMark, planSceneInk } from "../paint/page-fit.ts";
import { type InkBeat, mountScene } from "../scene/layer.ts";
import { paintShape } from "./index.ts";

afterEach(() => {
  document.body.replaceChildren();
  [page.occupancy, page.showLane, page.controls] = [null, "", []];
});

/** Draws a lesson on an empty sheet, and returns the places of the names in the order of the shapes. */
function namesOf(...shapes: InkBeat[]): Box[] {
  page.showLane = "teach";
  page.occupancy = pageMapOf({ words: [], edges: [] });
  const scene = mountScene(document.body, 1, { w: innerWidth, h: innerHeight });
  planSceneInk(scene, shapes);
  for (const shape of shapes) paintShape(scene, fitOwnInkMark(scene, shape));
  return scene.chipBoxes;
}
const named = (shape: InkBeat["shape"], label: string, ...coords: Pair[]): InkBeat => ({
  kind: "shape",
  shape,
  coords,
  label,
});

test.each([
  named("rect", "Browser", [60, 90], [220, 150]),
  named("ellipse", "Browser", [140, 120], [90, 35]),
  named("circle", "Browser", [140, 120], [205, 120]),
])("the name of a drawn $shape stands in its middle", (shape) => {
  const [name] = namesOf(shape);
  const { x, y } = boxCenter(name ?? expect.fail());
  expect(Math.hypot(x - 140, y - 120)).toBeLessThan(3);
});

test.each([
  { name: "fits between the boxes", gap: 120 },
  { name: "is wider than the gap", gap: 60 },
])("the name of an arrow stands at its middle, also if it $name", ({ gap }) => {
  const [left, right] = [100, 100 + gap];
  const [, request] = namesOf(
    named("rect", "Browser", [10, 90], [left, 160]),
    named("arrow", "request", [left + 5, 125], [right - 5, 125]),
    named("rect", "Server", [right, 90], [right + 140, 160]),
  );
  const name = request ?? expect.fail();
  expect(Math.abs(boxCenter(name).x - (left + right) / 2)).toBeLessThan(gap / 4);
  const server = { x: right, y: 90, w: 140, h: 70 };
  expect(boxesIntersect(name, server)).toBe(false);
});

test("a control that is wider than its words does not keep a name out of its box", () => {
  page.controls = [{ x: 0, y: 100, w: innerWidth, h: 30 }];
  const [name] = namesOf(named("rect", "Server", [60, 90], [220, 150]));
  const { x, y } = boxCenter(name ?? expect.fail());
  expect(Math.hypot(x - 140, y - 120)).toBeLessThan(3);
});
