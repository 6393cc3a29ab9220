/*
 * Checks that a line is spoken even when the link it introduces cannot be marked. Narration and
 * scenes run against a test bridge under fake time, and both start once for all cases. Each case
 * pushes a line followed by a target, lets a second pass and reads back what was sent to be
 * spoken.
 */
import { afterEach, beforeAll, expect, test } from "vitest";
import { page as browser } from "vitest/browser";
import type { SceneBeat } from "#bridge/types/overlay.ts";
import { type OverlayBridge, openOverlayBridge } from "#dev/test-kit/page/overlay-bridge.ts";
import { elapse, useFakePageTime } from "#dev/test-kit/page/page-time.ts";
import { startNarration } from "../caption/narration.ts";
import { startScenes } from "./index.ts";

let main: OverlayBridge;
useFakePageTime();
beforeAll(async () => {
  await browser.viewport(1280, 800);
  document.body.innerHTML = '<div id="overlay-root"></div>';
  main = openOverlayBridge();
  // The bridge has to be open by now, because startScenes looks it up once and registers its
  // listeners there.
  for (const start of [startNarration, startScenes]) start();
});
// The page and bridge are shared, so the scene is cleared before the next case.
afterEach(() => main.push("overlay:clear", undefined));

/**
 * Lines sent ahead only to be rendered are left out, since they have not been spoken.
 */
const said = () =>
  (main.sent("overlayNarrate") as { text: string; prefetch?: true }[])
    .filter(({ prefetch }) => !prefetch)
    .map(({ text }) => text);

const link = { kind: "target", token: "n90", label: "Contact us" } as const;

// The first mark arrives already withheld. The second has bounds that fit the 1600 high screen, so
// only the refresh below reports it as out of view.
test.each<{ window: string; mark: SceneBeat }>([
  { window: "as high as the screen", mark: { kind: "target", withheld: "off-screen" } },
  {
    window: "lower than the screen",
    mark: {
      ...link,
      grounded: true,
      key: "contact",
      bounds: { x: 300, y: 1400, w: 160, h: 40 },
    },
  },
])("a link that is scrolled out of a window $window is still spoken of", async ({ mark }) => {
  const scrolledOut = { ok: false, reason: "off-screen" };
  Object.assign(window.ov, { moxelRefreshTarget: async () => scrolledOut });
  const text = "Scroll down, Contact us is at the bottom of the page.";
  const viewBox = { w: 2560, h: 1600 };
  const beats: SceneBeat[] = [{ kind: "narrate", text }, mark];
  main.push("overlay:show", { beats, viewBox, spoken: true, lane: "point" });
  await elapse(1000);
  expect(said()).toEqual([text]);
});
