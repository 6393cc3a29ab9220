/**
 * NAME     profile-posture: how the main window stands among the user's other windows
 * PURPOSE  setup and Settings are ordinary windows; at home it stands with the character, above full-screen apps too
 * SCOPE    applyProfilePrivacy, after a change of what the window is; applyProcessIdentity
 * NOTES    the window is never kept out of captures of the screen
 */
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
  else hardwareOverlay().syncOverlay(win);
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

/** The system may take the Dock tile of an app that stands on every Space, and this one always has its own. */
export function applyProcessIdentity(): void {
  void platform().overlay.showInDock();
}
