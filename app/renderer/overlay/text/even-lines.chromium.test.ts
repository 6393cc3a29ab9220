import { afterEach, beforeAll, expect, test } from "vitest";
import { page as browser } from "vitest/browser";
import "../overlay.css";
import type { SceneBeat } from "#bridge/types/overlay.ts";
import { type OverlayBridge, openOverlayBridge } from "#dev/test-kit/page/overlay-bridge.ts";
import { pageMapOf } from "#dev/test-kit/page/page-map.ts";
import { elapse, useFakePageTime } from "#dev/test-kit/page/page-time.ts";
import { startScenes } from "../intake/index.ts";
import { startPen } from "../pen/index.ts";

let main: OverlayBridge;
useFakePageTime();
beforeAll(async () => {
  await browser.viewport(1200, 800);
  document.body.innerHTML = '<div id="overlay-root"></div>';
  main = openOverlayBridge();
  for (const start of [startScenes, startPen]) start();
});
afterEach(() => main.push("overlay:clear", undefined));

test.each([28, 32, 36])("lines of working that are %s points apart stay so", async (apart) => {
  const working = ["2x + 4 = 10", "2x = 10 - 4", "2x = 6", "x = 3"];
  const beats = working.map((text, i): SceneBeat => ({
    kind: "text",
    x: 400,
    y: 250 + apart * i,
    text,
  }));
  const occupancy = pageMapOf({ words: [], edges: [] }); // an empty sheet
  const viewBox = { w: 1200, h: 800 };
  main.push("overlay:show", { beats, viewBox, lane: "teach", holdForTurn: true, occupancy });
  await elapse(16_000);
  const bottoms = [...document.querySelectorAll(".moxel-note")].map(
    (note) => note.getBoundingClientRect().bottom,
  );
  const gaps = bottoms.slice(1).map((bottom, i) => Math.round(bottom - (bottoms[i] ?? 0)));
  expect(gaps).toEqual([apart, apart, apart]);
});
