/**
 * NAME     mac-overlay-native: the only access to the native overlay addon on macOS
 * PURPOSE  Loads the addon once. Without it, every call returns a plain failure.
 * SCOPE    Exports macOverlay, and createMacOverlay for tests.
 */
import { platform } from "#main/platform/index.ts";
import { warnOfAddon } from "#main/platform/missing-addon.ts";
import type { AddonLoad } from "#main/platform/types.ts";
import { createLog } from "#main/shared/log.ts";
import { createPanels, type NativePanels } from "./panels.ts";
import { createSettingsPanel, type NativeSettingsPanel } from "./settings-panel.ts";
import { createSurface, type NativeSurface } from "./surface.ts";

const log = createLog("mac-overlay");

export interface MacOverlay extends NativeSurface, NativePanels, NativeSettingsPanel {
  readonly available: boolean;
  readonly loadError: string | null;
}

let current: MacOverlay | null = null;

export function macOverlay(): MacOverlay {
  return (current ??= createMacOverlay(platform().id === "mac", () =>
    platform().overlay.nativeOverlay(),
  ));
}

export function createMacOverlay(isMac: boolean, load: () => AddonLoad): MacOverlay {
  const { addon, error } = isMac ? load() : { addon: null, error: null };
  const loaded = typeof addon === "object" ? addon : null;
  if (isMac && !loaded) warnOfAddon(log, error);
  const at = { isMac, addon: loaded };
  return {
    available: loaded !== null,
    loadError: error,
    ...createSurface(at),
    ...createPanels(at),
    ...createSettingsPanel(at),
  };
}
