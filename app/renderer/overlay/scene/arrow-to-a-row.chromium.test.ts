import { beforeAll, expect, test } from "vitest";
import { page as browser } from "vitest/browser";
import "../overlay.css";
import type { SceneBeat } from "#bridge/types/overlay.ts";
import { type OverlayBridge, openOverlayBridge } from "#dev/test-kit/page/overlay-bridge.ts";
import { elapse, useFakePageTime } from "#dev/test-kit/page/page-time.ts";
import { apartOf } from "#page/lib/moxel/ink/ink-fit/index.ts";
import { startCursor } from "../cursor/index.ts";
import { startScenes } from "../intake/index.ts";

let main: OverlayBridge;
useFakePageTime();
beforeAll(async () => {
  await browser.viewport(1280, 800);
  document.body.innerHTML = '<div id="overlay-root"></div>';
  main = openOverlayBridge();
  for (const start of [startScenes, startCursor]) start();
});

test("the pointer's arrow ends beside the row that is meant, and not beside the one above it", async () => {
  const [type, colour] = [324, 396].map((y) => ({ x: 1296, y, w: 360, h: 56 }));
  if (!type || !colour) return expect.fail();
  const target: SceneBeat = {
    kind: "target",
    token: "n2",
    label: "Colour",
    grounded: true,
    role: "AXGroup",
    bounds: colour,
  };
  main.push("overlay:show", {
    beats: [target],
    viewBox: { w: 2560, h: 1600 },
    lane: "point",
    spoken: true,
    cursorPos: { x: 900, y: 130 },
    axTargets: {
      n1: { bounds: type, role: "AXGroup", label: "Type" },
      n2: { bounds: colour, role: "AXGroup", label: "Colour" },
    },
  });
  await elapse(7000);
  const shaft = document.querySelector<SVGPathElement>(".moxel-cursor-arrow path");
  const { x, y } = shaft?.getPointAtLength(shaft.getTotalLength()) ?? expect.fail("no arrow");
  const tip = { x, y, w: 0, h: 0 };
  expect(apartOf(tip, colour)).toBeLessThan(apartOf(tip, type));
});
