/**
 * NAME     wire: the main window as the user meets it
 * PURPOSE  setup comes first, then the notch, the panel or Settings; opening the app again brings that forward
 * SCOPE    services.windowSurface, from the start
 */
import { hardwareOverlay } from "#main/overlay/hardware-overlay.ts";
import { isRecord } from "#main/shared/values.ts";
import { createMoveOffer } from "../host/move-offer.ts";
import { onSecondLaunch, _reopen } from "./reopen.ts";
import type { Root } from "../root.ts";
import { createWindowSurface } from "./window-surface.ts";
import type {} from "../input/wire.ts";
import type {} from "../settings/wire.ts";

export function onLoad(root: Root): void {
  const { services, shell } = root;
  services.windowSurface = createWindowSurface(root);
  services.firstRunShown = () => services.firstRunPresenter?.shown() ?? false;
  shell.app.on("activate", () => _reopen(root));
  shell.app.on("second-instance", (_event, _argv, _folder, handed) => {
    // Installing the login agent starts a copy that nobody asked for.
    if (!isRecord(handed) || handed["unasked"] !== true) onSecondLaunch(root);
  });
}

export function onReady(root: Root): void {
  const { state, services } = root;
  root.onQuit("hardware-overlays", () => hardwareOverlay().destroy());
  state.firstRunPending = services.settings?.getSettings().onboardingDone === false;
  const surface = () => services.windowSurface;
  services.onShortcut?.("toggleVisibility", () => {
    if (state.win?.isVisible()) surface()?._dismissWindowSurface();
    else surface()?.present();
  });
  services.onShortcut?.("toggleBar", () => {
    if (!state.notchMode) return surface()?._dismissWindowSurface();
    surface()?.present();
    surface()?._restoreNormalWindowPosture(); // a way out for a user whose notch doesn't work
  });
  let isClickedThrough = false;
  services.onShortcut?.("toggleClickThrough", () => {
    isClickedThrough = !isClickedThrough;
    state.win?.setIgnoreMouseEvents(isClickedThrough, { forward: true });
  });
}

export function onHome(root: Root): void {
  createMoveOffer(root)._scheduleMoveOffer();
}
