/**
 * NAME     hardware-overlay: keeps the native drawing surface over the main window
 * PURPOSE  Text can be drawn there without a page, wherever the window moves.
 * SCOPE    Exports hardwareOverlay for the window and for quitting, and createHardwareOverlay for tests.
 * NOTES    An empty surface is still a window above every app, so none is created unless it can be drawn on. The
 *          current addon cannot present drawings, so it gets none.
 */
import { attempt } from "#main/shared/errors.ts";
import { isRecord } from "#main/shared/values.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import { macOverlay } from "./mac-overlay-native/index.ts";
import type { NativeSurface } from "./mac-overlay-native/surface.ts";

type Pen = Pick<NativeSurface, "renderText" | "clear"> & { present(): unknown };
type Backend = Omit<NativeSurface, keyof Pen> & Partial<Pen>;
type Tracked = Pick<ShellWindow, "isDestroyed" | "getBounds" | "on" | "removeListener">;
type Ink = Parameters<NativeSurface["renderText"]>;

export interface HardwareOverlay {
  /** Creates the surface over this window if drawing is possible, and destroys it otherwise. Ignores the profile. */
  syncOverlay(win: Tracked | null, profile?: unknown): void;
  /** Also destroys the addon's drawer. */
  destroy(): void;
  isActive(): boolean;
  /** Replaces the current content. Returns whether it was drawn. */
  renderContent(...ink: Ink): boolean;
  clearContent(): boolean;
}

let current: HardwareOverlay | null = null;

export function hardwareOverlay(): HardwareOverlay {
  const addon = macOverlay();
  return (current ??= createHardwareOverlay(addon.available ? addon : null));
}

export function createHardwareOverlay(backend: Backend | null): HardwareOverlay {
  const pen = backend && canDraw(backend) ? backend : null;
  let tracked: {
    win: Tracked;
    listeners: [event: "move" | "resize" | "closed", () => void][];
  } | null = null;

  function make(win: Tracked): void {
    const { x, y, width, height } = win.getBounds();
    const made = backend?.createOverlay(x, y, width, height);
    if (!isRecord(made) || made["ok"] !== true) return;
    const place = () => {
      const at = attempt(() => win.getBounds());
      if (at) backend?.setPosition(at.x, at.y);
    };
    const fit = () => {
      const at = attempt(() => win.getBounds());
      if (at) backend?.setSize(at.width, at.height);
      place();
    };
    tracked = {
      win,
      listeners: [
        ["move", place],
        ["resize", fit],
        ["closed", destroy],
      ],
    };
    for (const [event, listener] of tracked.listeners) win.on(event, listener);
  }

  function destroy(): void {
    if (tracked && !tracked.win.isDestroyed()) {
      for (const [event, listener] of tracked.listeners)
        tracked.win.removeListener(event, listener);
    }
    tracked = null;
    backend?.destroyOverlay();
  }

  return {
    syncOverlay(win) {
      if (!win || win.isDestroyed()) return destroy();
      if (pen && !tracked) make(win);
    },
    destroy,
    isActive: () => tracked !== null && backend?.isActive() === true,
    renderContent(...ink) {
      if (!tracked || !pen) return false;
      pen.clear();
      const { ok } = pen.renderText(...ink);
      if (ok) pen.present();
      return ok;
    },
    clearContent() {
      if (!tracked || !pen) return false;
      pen.clear();
      pen.present();
      return true;
    },
  };
}

function canDraw(backend: Backend): backend is Backend & Pen {
  return !!(backend.renderText && backend.clear && backend.present);
}
