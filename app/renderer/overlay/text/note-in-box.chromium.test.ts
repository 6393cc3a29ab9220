import { afterEach, beforeAll, expect, test } from "vitest";
import { page as browser } from "vitest/browser";
import { pageMapOf } from "#dev/test-kit/page/page-map.ts";
import { containsBox } from "#page/lib/common/geometry.ts";
import type { TextBeat } from "#page/lib/moxel/script/beats/beat.ts";
import { page, sceneRoot } from "../page-state.ts";
import { fitOwnInkMark, planSceneInk } from "../paint/page-fit.ts";
import { clearScene } from "../scene/index.ts";
import { type InkBeat, mountScene } from "../scene/layer.ts";
import { paintShape } from "../shapes/index.ts";
import { paintText } from "./index.ts";

beforeAll(async () => {
  await browser.viewport(1200, 800);
  document.body.innerHTML = '<div id="overlay-root"></div>';
});
afterEach(() => {
  clearScene();
  [page.occupancy, page.showLane] = [null, ""];
});

test("the words of a flow chart's box are written inside it, on two lines if need be", () => {
  page.showLane = "teach";
  page.occupancy = pageMapOf({ words: [], edges: [] }); // an empty sheet
  const layer = mountScene(sceneRoot(), page.activeSceneId, { w: 1200, h: 800 });
  const box = { x: 300, y: 300, w: 240, h: 110 };
  const frame: InkBeat = {
    kind: "shape",
    shape: "rect",
    coords: [
      [box.x, box.y],
      [box.x + box.w, box.y + box.h],
    ],
    label: "",
  };
  const words: TextBeat = { kind: "text", x: 315, y: 350, text: "Google sends a token back" };
  planSceneInk(layer, [frame, words]);
  paintShape(layer, fitOwnInkMark(layer, frame));
  const written = paintText(layer, words);
  expect(written && containsBox(box, written.box)).toBe(true);
});
