/**
 * NAME     overlay-page: an overlay page on fake time
 * PURPOSE  Tests of the overlay open the same page, each with the modules that it needs.
 * SCOPE    Call useOverlayPage at the top of a Chromium test file.
 */
import { afterEach, beforeAll } from "vitest";
import { page as browser } from "vitest/browser";
import "#page/look/tokens.css";
import "#page/look/say.css";
import "#page/lib/moxel/character/moxel.css";
import "#page/lib/moxel/character/world/world.css";
import "#page/lib/moxel/team-welcome/team-welcome.css";
import "#page/overlay/overlay.css";
import "#page/overlay/acts/acts.css";
import { type OverlayBridge, openOverlayBridge } from "./overlay-bridge.ts";
import { elapse, useFakePageTime } from "./page-time.ts";

/** Starts the modules once, and clears the page after each test. */
export function useOverlayPage(
  starts: readonly (() => void)[],
  { width = 1280 } = {},
): OverlayBridge {
  const main = openOverlayBridge();
  useFakePageTime();
  beforeAll(async () => {
    await browser.viewport(width, 800);
    // Transitions run in real time, which the fake clock does not move.
    document.body.innerHTML =
      '<style>* { transition: none !important }</style><div id="overlay-root"></div>';
    await Promise.all([...document.fonts].map((face) => face.load())); // or words change their width later
    for (const start of starts) start();
  });
  afterEach(async () => {
    main.push("overlay:clear", undefined);
    await elapse(2000); // what the page has scheduled would be lost with the fake timers
  });
  return main;
}
