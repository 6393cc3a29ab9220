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

test("the name of an arrow does not stand inside the box that it leads to", () => {
  const server = { x: 240, y: 90, w: 140, h: 70 };
  const [, request] = namesOf(
    named("rect", "Browser", [20, 90], [160, 160]),
    named("arrow", "request", [165, 125], [235, 125]),
    named("rect", "Server", [240, 90], [380, 160]),
  );
  expect(request && boxesIntersect(request, server)).toBe(false);
});

test("a control that is wider than its words does not keep a name out of its box", () => {
  page.controls = [{ x: 0, y: 100, w: innerWidth, h: 30 }];
  const [name] = namesOf(named("rect", "Server", [60, 90], [220, 150]));
  const { x, y } = boxCenter(name ?? expect.fail());
  expect(Math.hypot(x - 140, y - 120)).toBeLessThan(3);
});
