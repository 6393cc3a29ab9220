import { afterEach, expect, test } from "vitest";
import type { Pair } from "#page/lib/common/geometry.ts";
import { page } from "../page-state.ts";
import { mountScene } from "../scene/layer.ts";
import { paintShape } from "./index.ts";

afterEach(() => {
  document.body.replaceChildren();
  page.showLane = "";
});

test.each<{ what: string; coords: [Pair, Pair] }>([
  {
    what: "the axis of a graph",
    coords: [
      [200, 400],
      [200, 100],
    ],
  },
  {
    what: "the weight of a block",
    coords: [
      [300, 100],
      [300, 210],
    ],
  },
])("$what is drawn straight in a lesson", ({ coords }) => {
  page.showLane = "teach";
  const scene = mountScene(document.body, 1, { w: innerWidth, h: innerHeight });
  paintShape(scene, { kind: "shape", shape: "arrow", coords, label: "" });
  const shaft = scene.svg.querySelector("path")?.getBBox();
  expect(shaft?.width).toBeLessThan(0.03 * (shaft?.height ?? 0));
});
