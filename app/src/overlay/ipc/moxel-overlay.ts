/**
 * NAME     moxel-overlay: handles the main window's requests to draw on the overlays
 * PURPOSE  Clears the previous question's drawing, and passes a greeting on.
 * SCOPE    Exports registerMoxelOverlayIpc.
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { createLog } from "#main/shared/log.ts";
import { isRecord } from "#main/shared/values.ts";
import type { ShellWindow } from "#main/shell/contract.ts";

const log = createLog("moxel:overlay");

interface Deps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  overlays: {
    ensureMoxelOverlay(): ShellWindow | null;
    forEachMoxelOverlay(visit: (win: ShellWindow) => void): void;
    sendOverlayEvent(win: ShellWindow, channel: "overlay:greet", payload: unknown): unknown;
    tellOverlay(win: ShellWindow, channel: "overlay:clear", how: { keepAct: boolean }): unknown;
    hideOverlay(win: ShellWindow): void;
    stopMoxelCursorTicker(): void;
    residentStarted(): boolean;
  };
  scenes: { clearTurnSceneDisplay(): void };
  /** True while a task is acting in another app. Its pointer and its Stop stay on the overlays. */
  isRunLive: () => boolean;
}

export function registerMoxelOverlayIpc(deps: Deps): void {
  const { channels, fromTrustedFrame, overlays, scenes } = deps;

  channels.listen("moxel:overlay:greet", fromTrustedFrame, (_event, greeting) => {
    const note = isRecord(greeting) ? greeting["__diag"] : undefined;
    if (typeof note === "string") {
      log.debug(`renderer diag: ${note}`);
      return;
    }
    overlays.forEachMoxelOverlay((win) => {
      overlays.sendOverlayEvent(win, "overlay:greet", greeting);
    });
  });

  channels.listen("moxel:overlay:clear", fromTrustedFrame, () => {
    scenes.clearTurnSceneDisplay();
    const keepAct = deps.isRunLive();
    const home = overlays.residentStarted() ? overlays.ensureMoxelOverlay() : null;
    overlays.forEachMoxelOverlay((win) => {
      overlays.tellOverlay(win, "overlay:clear", { keepAct });
      if (win !== home && !keepAct) overlays.hideOverlay(win); // the resident stays until the user dismisses it
    });
    overlays.stopMoxelCursorTicker();
  });
}
