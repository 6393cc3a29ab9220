/*
 * Runs narration, scenes and pen together under the real style sheets, to check by measured boxes
 * that a note placed near the bottom edge does not end up under the subtitle.
 */
import { afterEach, beforeAll, expect, test } from "vitest";
import { page as browser } from "vitest/browser";
import "../../look/tokens.css";
import "../../look/say.css";
import "../overlay.css";
import type { SceneBeat } from "#bridge/types/overlay.ts";
import { type OverlayBridge, openOverlayBridge } from "#dev/test-kit/page/overlay-bridge.ts";
import { elapse, useFakePageTime } from "#dev/test-kit/page/page-time.ts";
import { boxesIntersect, rectToBox } from "#page/lib/common/geometry.ts";
import { startScenes } from "../intake/index.ts";
import { startPen } from "../pen/index.ts";
import { startNarration } from "./narration.ts";

let main: OverlayBridge;
useFakePageTime();
beforeAll(async () => {
  await browser.viewport(1200, 800);
  document.body.innerHTML = '<div id="overlay-root"></div>';
  // The bridge has to exist before the start functions run, because they subscribe through it and
  // would get null without it.
  main = openOverlayBridge();
  for (const start of [startNarration, startScenes, startPen]) start();
});
afterEach(() => main.push("overlay:clear", undefined));

const boxOf = (selector: string) => {
  const element = document.querySelector(selector) ?? expect.fail(`no ${selector}`);
  return rectToBox(element.getBoundingClientRect());
};

test("a lesson that is not heard writes nothing under its own subtitle", async () => {
  const beats: SceneBeat[] = [
    { kind: "narrate", text: "Halve both sides, and you have x." },
    { kind: "text", x: 520, y: 735, text: "x = 4 cm" },
  ];
  // The same size as the viewport, so a native pixel is a point and the note's y of 735 falls in
  // the bottom strip.
  const viewBox = { w: 1200, h: 800 };
  main.push("overlay:show", { beats, viewBox, spoken: false, lane: "teach" });
  // Nothing reports the line as said, so the wait outlasts its deadline of 8,000 ms.
  await elapse(10_000);
  expect(boxesIntersect(boxOf(".moxel-overlay-narrate"), boxOf(".moxel-note"))).toBe(false);
});
