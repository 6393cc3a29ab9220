/**
 * NAME     watch: listens for events that require the overlays' displays or level to be rechecked
 * PURPOSE  Overlays stay above the app that just came forward, cover a new display and return after sleep.
 * SCOPE    Exports createOverlayWatch, for the fleet.
 */
import type { TickCoordinator } from "#main/app/tick-coordinator.ts";
import { createLog } from "#main/shared/log.ts";
import type { LayerReason } from "../gates/overlay-layer.ts";
import { LAYER_TICK_MS } from "../present-window.ts";
import type { FrontApps } from "#main/screen/ax/front-apps.ts";
import type { Answer, OverlayArea } from "#main/platform/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { Display, Shell } from "#main/shell/contract.ts";

const log = createLog("moxel-overlay");

const VOICE_OVER_POLL_MS = 2_000;

export interface OverlayWatch {
  /** Call once, at start-up. */
  armMoxelOverlayDisplayListeners(): void;
  /** Call once, at start-up. */
  armOverlayLayerWatch(): void;
  /** True only for VoiceOver itself, not for other assistive software. */
  voiceOverOn(): boolean;
}

interface Deps {
  shell: Pick<Shell, "app" | "screen" | "powerMonitor">;
  clock: Pick<Clock, "every">;
  tick: Pick<TickCoordinator, "add">;
  frontApps: Pick<FrontApps, "onChange">;
  area: () => OverlayArea;
  screenReaderOn: () => Answer<{ on: boolean }>;
  reconcile: () => void;
  /** A bar can move without changing the display's geometry, so the window is not rebuilt. */
  workAreaChanged: (display: Display) => void;
  keepOverlaysOnTop(reason: LayerReason): void;
}

export function createOverlayWatch(deps: Deps): OverlayWatch {
  const { app, screen, powerMonitor } = deps.shell;
  let isArmed = false;
  let voiceOver = false;
  let stopPoll: (() => void) | null = null;

  const pass = (reason: LayerReason, first?: () => void) => () => {
    try {
      first?.();
    } catch (error) {
      log.error("a display or power event failed:", error);
    }
    deps.keepOverlaysOnTop(reason);
  };

  /** VoiceOver turns accessibility support on, so there is nothing to poll for while that is off. */
  function followAccessibility(isOn: boolean): void {
    if (isOn) {
      stopPoll ??= deps.clock.every(VOICE_OVER_POLL_MS, () => void lookForVoiceOver());
      return;
    }
    stopPoll?.();
    stopPoll = null;
    voiceOver = false;
  }

  async function lookForVoiceOver(): Promise<void> {
    try {
      const answer = await deps.screenReaderOn();
      voiceOver = stopPoll !== null && answer.ok && answer.on;
    } catch {
      voiceOver = false;
    }
  }

  return {
    armMoxelOverlayDisplayListeners() {
      const changed = pass("display-change", deps.reconcile);
      screen.on("display-added", changed);
      screen.on("display-removed", changed);
      screen.on("display-metrics-changed", (_event, display) => {
        changed();
        deps.workAreaChanged(display);
      });
    },
    armOverlayLayerWatch() {
      if (isArmed) return;
      isArmed = true;
      app.on("did-become-active", pass("app-active"));
      app.on("did-resign-active", pass("app-inactive"));
      deps.frontApps.onChange(pass("other-app"));
      deps.area().onWorkspace("NSWorkspaceActiveSpaceDidChangeNotification", pass("space-change"));
      powerMonitor.on("resume", pass("wake"));
      powerMonitor.on("unlock-screen", pass("wake"));
      deps.tick.add("overlay-layer", pass("tick", deps.reconcile), { intervalMs: LAYER_TICK_MS });
      app.on("accessibility-support-changed", (_event, isOn) => followAccessibility(isOn));
      followAccessibility(app.isAccessibilitySupportEnabled());
    },
    voiceOverOn: () => voiceOver,
  };
}
