/*
 * Runs narration and scenes together in a page and checks that a spoken line survives when its
 * target gets no outline. Each case pushes one scene, lets fake time pass, then reads what was
 * sent for speech.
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
  for (const start of [startNarration, startScenes]) start();
});
afterEach(() => main.push("overlay:clear", undefined));

/**
 * A prefetch message carries a text too, so counting it would make a line look said before its
 * turn.
 */
const said = () =>
  (main.sent("overlayNarrate") as { text: string; prefetch?: true }[])
    .filter(({ prefetch }) => !prefetch)
    .map(({ text }) => text);

// A target that gets no outline becomes a placeholder if it has a name and is dropped in mapping
// if it has none, so both routes are run.
test.each(["Document", ""])(
  "a line about something too large for an outline is said (named “%s”)",
  async (label) => {
    // 2000 × 1300 covers about 63% of the 2560 × 1600 view.
    const bounds = { x: 300, y: 200, w: 2000, h: 1300 }; // the text of a maximised window
    const found = { ok: true, bounds, role: "AXTextArea", key: "text" };
    Object.assign(window.ov, { moxelRefreshTarget: async () => found });
    const line: SceneBeat = { kind: "narrate", text: "You write in the white area." };
    const text: SceneBeat = {
      kind: "target",
      token: "n4",
      label,
      grounded: true,
      key: "text",
      bounds,
    };
    const viewBox = { w: 2560, h: 1600 };
    main.push("overlay:show", { beats: [line, text], viewBox, spoken: true, lane: "point" });
    await elapse(1000);
    expect(said()).toEqual(["You write in the white area."]);
  },
);
