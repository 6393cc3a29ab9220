/**
 * NAME     reopen: brings the running app forward
 * PURPOSE  a Dock click, a second launch and the menu's Settings… all end in one visible surface
 * SCOPE    _reopen, _reviveCapturePage, onSecondLaunch
 */
import { reopenAction } from "#main/app/gates/reopen.ts";
import { attempt } from "#main/shared/errors.ts";
import { buildMainWindow, type WindowDeps } from "./main-window.ts";

/** `menu`, `again`: the user asked in so many words, which need not wait for start-up. */
export function _reopen(root: WindowDeps, { menu = false, again = false } = {}): void {
  const { shell, state } = root;
  const { win } = state;
  if (!state.windowBuilt) return; // start-up is about to build it, and macOS tells of the launch itself, too
  const action = reopenAction({
    quitting: root.quitting(),
    windows: shell.BrowserWindow.getAllWindows().length,
    nativeOnly: root.status.nativeOnlyActive(),
    settled: menu || again || state.settled,
    firstRunPending: state.firstRunPending,
    visible: !!win && !win.isDestroyed() && win.isVisible(),
  });
  if (action === "create") buildMainWindow(root);
  if (action === "focus") attempt(() => win?.focus());
  if (action === "create" || action === "present") root.window.present();
}

/** Makes a window anew that is gone, and loads a page again that has crashed. */
export function _reviveCapturePage(root: WindowDeps): void {
  const { state, send } = root;
  attempt(() => {
    const { win } = state;
    const isGone = !win || win.isDestroyed();
    if (!isGone && !win.webContents.isCrashed()) return;
    if (!isGone) win.webContents.reload();
    const page = (isGone ? buildMainWindow(root) : win)?.webContents;
    page?.once("did-finish-load", () => {
      const listening = root.window.parts.pageListens();
      if (listening) send("listen:state", { active: true, ...listening });
    });
  });
}

export function onSecondLaunch(root: WindowDeps): void {
  const wasBuilt = root.state.windowBuilt;
  if (!wasBuilt || root.quitting()) return; // start-up shows what it should
  _reviveCapturePage(root);
  if (root.state.win) _reopen(root, { again: true });
}
