/**
 * NAME     reopen: brings the running app to the front
 * PURPOSE  A Dock click, a second launch and the Settings… menu item all end in one visible surface.
 * SCOPE    Exports reopen and onSecondLaunch.
 */
import { reopenAction } from "#main/app/gates/reopen.ts";
import { attempt } from "#main/shared/errors.ts";
import { buildMainWindow, reloadIfCrashed, restorePage, type WindowDeps } from "./main-window.ts";

/** `menu`, `again`: an explicit request by the user, which does not wait for start-up to settle. */
export function reopen(root: WindowDeps, { menu = false, again = false } = {}): void {
  const { shell, state } = root;
  const { win } = state;
  if (!state.windowBuilt) return; // start-up is about to build it; macOS also sends "activate" for the launch itself
  const action = reopenAction({
    quitting: root.quitting(),
    windows: shell.BrowserWindow.getAllWindows().length,
    nativeOnly: root.status.nativeOnlyActive(),
    settled: menu || again || state.settled,
    firstRunPending: state.firstRunPending,
    visible: !!win && !win.isDestroyed() && win.isVisible(),
  });
  if (action === "create") buildMainWindow(root);
  if (action === "focus") {
    attempt(() => win?.focus());
    attempt(() => win && reloadIfCrashed(win, { ...root, pageRestored: root.window.pageRestored }));
  }
  if (action === "create" || action === "present") root.window.present();
}

/** Rebuilds a destroyed main window, or reloads its crashed page. */
function _reviveCapturePage(root: WindowDeps): void {
  const deps = { ...root, pageRestored: root.window.pageRestored };
  attempt(() => {
    const { win } = root.state;
    if (win && !win.isDestroyed()) return reloadIfCrashed(win, deps);
    const built = buildMainWindow(root);
    if (built) restorePage(built, deps);
  });
}

export function onSecondLaunch(root: WindowDeps): void {
  if (!root.state.windowBuilt) return; // start-up will show the app
  _reviveCapturePage(root);
  if (root.state.win) reopen(root, { again: true });
}
