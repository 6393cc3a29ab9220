/**
 * NAME     guide-page: an overlay page that guides the user step by step
 * PURPOSE  Tests of the steps open the same page, and show guides through named controls.
 * SCOPE    openGuidePage, guideThrough
 */
import type { PayloadOf } from "#bridge/channels.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { startNarration } from "#page/overlay/caption/narration.ts";
import { startScenes } from "#page/overlay/intake/index.ts";
import { startSteps } from "#page/overlay/steps/index.ts";
import { type OverlayBridge, openOverlayBridge } from "./overlay-bridge.ts";

/** `refresh` answers where a control is now. */
export function openGuidePage(
  refresh?: (asked: { token: string; label: string }) => object,
): OverlayBridge {
  document.body.innerHTML = '<div id="overlay-root"></div>';
  const main = openOverlayBridge();
  if (refresh)
    Object.assign(window.ov, {
      moxelRefreshTarget: async (asked: { token: string; label: string }) => refresh(asked),
    });
  for (const start of [startSteps, startNarration, startScenes]) start();
  return main;
}

/** A guide with a step for each control, of which only the first has been found. */
export function guideThrough(
  [first, ...others]: readonly [string, ...string[]],
  found: { bounds: Box; role: string },
): PayloadOf<"overlay:show"> {
  return {
    viewBox: { w: 2560, h: 1600 },
    lane: "guide",
    beats: [first, ...others].flatMap((label) => [
      { kind: "step" as const, text: label },
      { kind: "target" as const, token: `t-${label}`, label },
    ]),
    axTargets: { [`t-${first}`]: { ...found, label: first } },
  };
}
