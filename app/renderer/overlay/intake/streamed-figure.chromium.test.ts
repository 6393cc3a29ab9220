import { afterEach, beforeAll, expect, test } from "vitest";
import { page as browser } from "vitest/browser";
import "../overlay.css";
import { type OverlayBridge, openOverlayBridge } from "#dev/test-kit/page/overlay-bridge.ts";
import { elapse, useFakePageTime } from "#dev/test-kit/page/page-time.ts";
import { shape } from "#dev/test-kit/page/shape-beat.ts";
import { startPen } from "../pen/index.ts";
import { startScenes } from "./index.ts";

let main: OverlayBridge;
useFakePageTime();
beforeAll(async () => {
  await browser.viewport(1280, 800);
  document.body.innerHTML = '<div id="overlay-root"></div>';
  main = openOverlayBridge();
  for (const start of [startScenes, startPen]) start();
});
afterEach(() => main.push("overlay:clear", undefined));

test("the first circle of a figure is as large as written, also when the reply streams", async () => {
  const viewBox = { w: 1280, h: 800 };
  const ring = (x: number, r: number) => shape("circle", [x, 400], [x + r, 400]);
  const atom = [ring(400, 12), ring(480, 12), ring(560, 12), ring(640, 12)];
  for (const [at, beat] of atom.entries()) {
    main.push("overlay:show", {
      beats: [beat],
      append: at > 0,
      viewBox,
      lane: "teach",
      holdForTurn: true,
    });
    await elapse(400);
  }
  await elapse(15_000);
  const widths = [...document.querySelectorAll<SVGPathElement>(".moxel-pen-line")].map((line) =>
    Math.round(line.getBBox().width),
  );
  expect(Math.max(...widths) - Math.min(...widths)).toBeLessThan(6);
});
