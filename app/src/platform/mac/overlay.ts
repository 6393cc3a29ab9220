/**
 * NAME     overlay: the notch, the Dock and the desktop's own events on macOS
 * PURPOSE  Describes this desktop's behaviour to the overlay windows, and starts the helper that
 *          draws the notch.
 * SCOPE    createOverlay
 */
import { accessSync, constants } from "node:fs";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { attempt } from "#main/shared/errors.ts";
import { helperPath } from "#main/shared/paths.ts";
import { NO_INSETS } from "../contract.ts";
import { fillsDisplay } from "../fills-display.ts";
import { type PlatformIo, runFailure } from "../io.ts";
import type { OverlayArea } from "../types.ts";
import { overlayAddon } from "./addons.ts";
import { helperFinder } from "./helper-lookup.ts";

const HELPER = "notch-helper";
/** Black at alpha 1/255. The window server keeps a wholly clear window off a full-screen app's Space for seconds. */
const START_BACKGROUND = "#01000000";

export function createOverlay(io: PlatformIo): OverlayArea {
  const notchBinaryPath = () => helperPath(HELPER, io);
  const findNotchHelper = helperFinder(HELPER, io);
  return {
    notchBinaryPath,
    spawnNotch() {
      const path = notchBinaryPath();
      const refused = (why: "binary-missing" | "spawn-failed", error: unknown) =>
        ({ child: null, why, path, detail: runFailure(error).message }) as const;
      try {
        accessSync(path, constants.X_OK);
      } catch (error) {
        return refused("binary-missing", error);
      }
      if (io.verifyHash(path) !== true) return { child: null, why: "integrity", path };
      try {
        return { child: io.spawn(path, [], { stdio: "pipe" }), why: null, path };
      } catch (error) {
        return refused("spawn-failed", error);
      }
    },
    onWorkspace(name, cb) {
      try {
        return (
          io
            .shell()
            .systemPreferences?.subscribeWorkspaceNotification(name, (event, userInfo) =>
              cb(event, userInfo),
            ) ?? null
        );
      } catch {
        return null;
      }
    },
    reduceMotion: () =>
      attempt(() => io.shell().systemPreferences?.getAnimationSettings().prefersReducedMotion) ===
      true,
    async showInDock(icon) {
      const dock = io.shell().app?.dock;
      if (!dock) return { ok: false, reason: "unsupported" };
      try {
        // Showing the tile hands the focus to the Dock, even if the tile is already there.
        if (!dock.isVisible()) await dock.show();
      } catch {
        return { ok: false, reason: "failed" };
      }
      try {
        if (icon) dock.setIcon(icon);
      } catch {
        // the tile keeps its default icon
      }
      return { ok: true };
    },
    // A checkout has no notch helper. The panel speaks the same protocol, so a development run uses it instead.
    notchSurface: () => (isRealPackaged() || findNotchHelper() ? "helper" : "panel"),
    awaySignal: () => "app",
    homeAtBoot: () => "addon",
    drawsVia: () => "addon",
    bandTable: () => "ladder",
    startBackground: () => START_BACKGROUND,
    panelBackdrop: () => null,
    workAreaInsets: (_bounds) => NO_INSETS,
    screenFrame(display) {
      if (!display) return null;
      const { x, y, width, height } = display.bounds;
      return [x, y, width, height].every(Number.isFinite) ? { x, y, width, height } : null;
    },
    fillsDisplay,
    // A window as large as the screen hides neither the Dock nor the menu bar here.
    markNotFullscreen: (_handle) => Promise.resolve({ ok: true }),
    bringFront: (_handle) => Promise.resolve({ ok: false, reason: "unsupported" }),
    watchOutsideClose: (_window, _quit) => false,
    nativeOverlay: () => overlayAddon(io),
  };
}
