/**
 * NAME     profile-posture: sets the main window's level among other windows
 * PURPOSE  Setup and Settings are ordinary windows. At home the window is at the overlays' level, above full-screen apps.
 * SCOPE    applyProfilePrivacy, called when the window's role changes; applyProcessIdentity.
 * NOTES    The window is never excluded from screen captures.
 */
import { getProfile } from "#main/answer/notetaker-profile.ts";
import { windowPosture } from "#main/app/gates/window-posture.ts";
import { applyFirstRunPosture } from "#main/app/settings-window.ts";
import { hardwareOverlay } from "#main/overlay/hardware-overlay.ts";
import { platform } from "#main/platform/index.ts";
import type { State } from "../state.ts";

export function applyProfilePrivacy({ state }: { state: Readonly<State> }): void {
  const { win } = state;
  if (!win || win.isDestroyed()) return;
  const posture = windowPosture(state);
  if (posture === "first-run") applyFirstRunPosture(win);
  else hardwareOverlay().syncOverlay(win, getProfile());
  if (posture === "overlay") {
    win.setAlwaysOnTop(true, "screen-saver", 1);
    // without the second flag the app's Dock tile would blink
    win.setVisibleOnAllWorkspaces(true, {
      visibleOnFullScreen: true,
      skipTransformProcessType: true,
    });
  }
  applyProcessIdentity();
}

/** Restores the Dock tile, which macOS may remove from an app that is visible on every Space. */
export function applyProcessIdentity(): void {
  void platform().overlay.showInDock();
}
