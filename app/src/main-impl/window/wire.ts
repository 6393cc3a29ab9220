/**
 * NAME     wire: sets up the main window
 * PURPOSE  Shows setup first, then the notch, the panel or Settings. Opening the app again brings that to the front.
 * SCOPE    wireWindow, part of Core. `boot` builds the window itself, after every feature is wired.
 */
import { registerLastEditsIpc } from "#main/app/ipc/last-edits.ts";
import { hardwareOverlay } from "#main/overlay/hardware-overlay.ts";
import { isRecord } from "#main/shared/values.ts";
import type { RootWith } from "../core/contract.ts";
import { createEvent } from "../core/events.ts";
import { createParts } from "../core/parts.ts";
import type { MainWindow, WindowParts } from "./contract.ts";
import { hasLoaded } from "./main-window.ts";
import { reopen, onSecondLaunch } from "./reopen.ts";
import { createWindowSurface } from "./window-surface.ts";

export function wireWindow(
  root: RootWith<"settings" | "screen" | "cards" | "account">,
): MainWindow {
  const { shell, state } = root;
  state.firstRunPending = root.settings.getSettings().onboardingDone === false;
  const own = {
    firstRunShown: () => state.firstRunPresenter?.shown() ?? false,
    setupFinished: createEvent("setupFinished"),
    settingsShown: createEvent<[isShown: boolean]>("settingsShown"),
    pageRestored: createEvent("pageRestored"),
    parts: createParts<WindowParts>("window", {
      leaveHome: () => {},
      homeGaveUp: () => false,
    }),
  };
  const window: MainWindow = { ...own, ...createWindowSurface(root, own) };

  shell.app.on("activate", () => {
    if (root.quitting()) root.startAgain();
    else reopen({ ...root, window });
  });
  shell.app.on("second-instance", (_event, _argv, _folder, data) => {
    // Installing the login agent starts a second instance that the user did not ask for.
    if (isRecord(data) && data["unasked"] === true) return;
    if (root.quitting()) root.startAgain();
    else onSecondLaunch({ ...root, window });
  });
  root.cards.onButton("refusal-sign-in", () => window.present("account"));
  const saveLastEdits = registerLastEditsIpc(root);
  root.onQuit("last-edits", () => {
    const { win } = state;
    if (!win || !hasLoaded(win)) return null;
    const closed = new Promise<void>((done) => win.once("closed", done));
    return Promise.race([saveLastEdits(), closed]);
  });
  root.onQuit("hardware-overlays", () => hardwareOverlay().destroy());
  return window;
}
