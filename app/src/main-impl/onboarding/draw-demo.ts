/**
 * NAME     draw-demo: connects setup's drawing demonstration to the overlay
 * PURPOSE  The mark goes away after a while, and as soon as its button may have moved.
 * SCOPE    wireDrawDemo, for the onboarding wire
 */
import { registerOnboardingDemoIpc } from "#main/moxel/ipc/onboarding-demo.ts";
import type { Display, ShellWindow } from "#main/shell/contract.ts";
import type { Core } from "../core/contract.ts";
import type { Tts } from "../tts/contract.ts";

const DEMO_MS = 15_000;
const WINDOW_EVENTS = ["move", "resize", "hide", "minimize", "closed"] as const;

/** Returns the function that clears the demo. */
export function wireDrawDemo(core: Core, { speech }: Tts): () => void {
  const { fleet, scenes } = core.overlays;
  let shown: { display: Display; win: ShellWindow; cancelTimer: () => void } | null = null;

  function armOnboardingDemo(win: ShellWindow, display: Display): void {
    shown = { display, win, cancelTimer: core.clock.after(DEMO_MS, clearOnboardingDemo) };
    for (const event of WINDOW_EVENTS) win.on(event, clearOnboardingDemo);
  }

  function disarm(): void {
    shown?.cancelTimer();
    for (const event of WINDOW_EVENTS) shown?.win.removeListener(event, clearOnboardingDemo);
    shown = null;
  }

  function clearOnboardingDemo(): void {
    if (!shown) return;
    const overlay = fleet.overlayForDisplay(shown.display);
    disarm();
    if (overlay) fleet.tellOverlay(overlay.win, "overlay:clear", { keepAct: true });
    core.send("onboarding:demo-cleared");
    if (speech.isNarrating()) speech.hush();
  }

  // Any later scene has replaced the demo, and must not be cleared in its place.
  core.overlays.onSceneShown(disarm);
  registerOnboardingDemoIpc({
    ...core,
    screen: core.shell.screen,
    getWin: () => core.state.win,
    skin: () => core.settings.getSettings().moxelSkin,
    ttsWillSpeak: core.status.ttsWillSpeak,
    showOverlayScene: (...show) => scenes.showOverlayScene(...show),
    armOnboardingDemo,
  });
  return clearOnboardingDemo;
}
