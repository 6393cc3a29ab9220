/*
 * Checks that whatever the overlay places keeps off whatever already stands on the screen. One
 * table puts something on the box `there`, the other places an item that would like to overlap it,
 * and each pairing becomes a test: 4 placed things times 5 standing ones make 20. Boxes are
 * compared in native pixels, at K = 2 per CSS pixel, so values that go to or come from the DOM are
 * converted.
 */
import { afterEach, expect, test } from "vitest";
import { useOverlayPage } from "#dev/test-kit/page/overlay-page.chromium.ts";
import { pageMapOf } from "#dev/test-kit/page/page-map.ts";
import { shape } from "#dev/test-kit/page/shape-beat.ts";
import { type Box, boxCenter, boxesIntersect, rectToBox } from "#page/lib/common/geometry.ts";
import { make } from "#page/lib/dom/make.ts";
import { setCaption, seedCaptionContext, shownCaption } from "../caption/captions.ts";
import { toNativeBox } from "../coordinates.ts";
import { freeSpot } from "../cursor/step-aside.ts";
import { moxelBodyAt } from "../geometry/boxes.ts";
import { page, sceneRoot } from "../page-state.ts";
import { clearScene } from "../scene/index.ts";
import { mountScene, type SceneLayer } from "../scene/layer.ts";
import { paintText } from "../text/index.ts";
import { paintLabelChip } from "./label-chips/index.ts";

const K = 2;
useOverlayPage([], { width: 1200 });
afterEach(() => {
  clearScene();
  document.querySelector(".moxel-walk-controls")?.remove();
  [page.occupancy, page.controls] = [null, []];
});

/** In the middle of the screen, in native pixels. */
const there: Box = { x: 1040, y: 760, w: 320, h: 80 };
const centre = boxCenter(there);

const standing: Record<string, (layer: SceneLayer) => void> = {
  "a control": () => void (page.controls = [there]),
  "a stroke that is still to be drawn": (layer) => void layer.strokeBoxes.push(there),
  "a note": (layer) => void layer.chipBoxes.push(there),
  "the inside of a shape": (layer) => {
    const { x, y, w, h } = there;
    const corners = [
      [x, y],
      [x + w, y],
      [x + w, y + h],
      [x, y + h],
    ] as const;
    layer.regions.push({ corners });
  },
  "the steps' bar": () => {
    // CSS pixels: 520, 380, 160 and 40 are `there` divided by K, so the bar covers the same area
    // as the other obstacles.
    const style = "position: fixed; left: 520px; top: 380px; width: 160px; height: 40px";
    document.body.append(make(document, "div", { class: "moxel-walk-controls", style }));
  },
};

/** Each wants to stand partly on `there`, but belongs to a place outside it. */
const placing: Record<string, (layer: SceneLayer) => Box | null | undefined> = {
  "a note": (layer) =>
    paintText(layer, { kind: "text", x: there.x - 130, y: centre.y, text: "sum of all" })?.box,
  "a label": (layer) => {
    const mark = shape("rect", [there.x - 120, there.y], [there.x - 10, there.y + there.h]);
    paintLabelChip(layer, { ...mark, label: "Start here" }, "#123456");
    // With "a note" standing, chipBoxes already holds `there`. If no label were added, the last
    // entry would be `there` itself and the overlap check would fail.
    return layer.chipBoxes.at(-1);
  },
  Moxel: (layer) => moxelBodyAt(freeSpot(layer, centre) ?? expect.fail("no place"), K),
  "a caption": (layer) => {
    // The caption is seeded in CSS pixels, at x = 600 and y = 380 + 70 = 450, which is 30 below
    // the foot of `there`.
    seedCaptionContext(layer.id, { x: centre.x / K, y: there.y / K + 70 });
    setCaption("Press this.", layer.id, true);
    const caption = shownCaption() ?? expect.fail("no caption");
    return toNativeBox(rectToBox(caption.getBoundingClientRect()), K);
  },
};

const pairs = Object.keys(placing).flatMap((what) => Object.keys(standing).map((on) => [what, on]));
test.each(pairs)("%s does not cover %s", (what = "", on = "") => {
  // The map has words and edges, so the page counts as measured. Its one word is far below `there`
  // and does not compete for the space.
  page.occupancy = pageMapOf({ words: [{ x: 40, y: 1500, w: 90, h: 20 }], edges: [] });
  const layer = mountScene(sceneRoot(), page.activeSceneId, { w: 1200 * K, h: 800 * K });
  // The obstacle must stand before anything is placed, because a spot is chosen from what the
  // layer and page hold at that moment.
  standing[on]?.(layer);
  const box = placing[what]?.(layer) ?? expect.fail("nothing was placed");
  expect(boxesIntersect(box, there)).toBe(false);
});
