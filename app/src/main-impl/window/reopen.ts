/**
 * NAME     reopen: brings the running app forward
 * PURPOSE  a Dock click, a second launch and the menu's Settings… all end in one visible surface
 * SCOPE    _reopen, _reviveCapturePage, onSecondLaunch
 */
import { reopenAction } from "#main/app/gates/reopen.ts";
import { attempt } from "#main/shared/errors.ts";
import { buildMainWindow } from "./main-window.ts";
import type { Root } from "../root.ts";
import type {} from "./window-surface.ts";

declare module "../state.ts" {
  interface Services {
    /** The Notetaker waits for the page's microphone. */
    pageListens: () => { tier?: string; fresh: boolean; startedAt: number } | null;
  }
}

/** `menu`, `again`: the user asked in so many words, which need not wait for start-up. */
export function _reopen(root: Root, { menu = false, again = false } = {}): void {
  const { shell, state, services } = root;
  const { win } = state;
  if (!state.windowBuilt) return; // start-up is about to build it, and macOS tells of the launch itself, too
  const action = reopenAction({
    quitting: root.quitting(),
    windows: shell.BrowserWindow.getAllWindows().length,
    nativeOnly: services.nativeOnlyActive?.() ?? false,
    settled: menu || again || state.settled,
    firstRunPending: state.firstRunPending,
    visible: !!win && !win.isDestroyed() && win.isVisible(),
  });
  if (action === "create") buildMainWindow(root);
  if (action === "focus") attempt(() => win?.focus());
  if (action === "create" || action === "present") services.windowSurface?.present();
}

/** Makes a window anew that is gone, and loads a page again that has crashed. */
export function _reviveCapturePage(root: Root): void {
  const { state, services, send } = root;
  attempt(() => {
    const { win } = state;
    const isGone = !win || win.isDestroyed();
    if (!isGone && !win.webContents.isCrashed()) return;
    if (!isGone) win.webContents.reload();
    const page = (isGone ? buildMainWindow(root) : win)?.webContents;
    page?.once("did-finish-load", () => {
      const listening = services.pageListens?.();
      if (listening) send("listen:state", { active: true, ...listening });
    });
  });
}

export function onSecondLaunch(root: Root): void {
  const wasBuilt = root.state.windowBuilt;
  if (!wasBuilt || root.quitting()) return; // start-up shows what it should
  _reviveCapturePage(root);
  if (root.state.win) _reopen(root, { again: true });
}
