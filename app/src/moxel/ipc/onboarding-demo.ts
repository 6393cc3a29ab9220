/**
 * NAME     onboarding-demo: the channel by which setup asks Moxel to mark its Finish button
 * PURPOSE  The mark takes the same way to the overlay and the voice as a lesson.
 * SCOPE    Exports registerOnboardingDemoIpc.
 */
import type { MoxelSkin } from "#bridge/types/settings.ts";
import {
  type ChannelRegistry,
  type SenderCheck,
  UNTRUSTED_FRAME,
} from "#main/app/channel-registry.ts";
import type { SceneDelivery } from "#main/overlay/scene-delivery/index.ts";
import { attempt, errorMessage } from "#main/shared/errors.ts";
import { isRecord } from "#main/shared/values.ts";
import type { Display, Displays, ShellWindow } from "#main/shell/contract.ts";
import { buildOnboardingDemoBeats, demoTarget } from "../onboarding/onboarding-demo.ts";

interface Deps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  screen: Pick<Displays, "getDisplayMatching">;
  /** The main window can be replaced, so it is read for each request. */
  getWin: () => ShellWindow | null;
  skin: () => MoxelSkin;
  ttsWillSpeak: () => boolean;
  showOverlayScene: SceneDelivery["showOverlayScene"];
  /** Makes the demo clear by itself. */
  armOnboardingDemo: (win: ShellWindow, display: Display) => void;
}

export function registerOnboardingDemoIpc(deps: Deps): void {
  deps.channels.handle(
    "onboarding:draw-demo",
    deps.fromTrustedFrame,
    (_event, request) => {
      try {
        return drawDemo(isRecord(request) ? request["rect"] : null, deps);
      } catch (error) {
        return { ok: false, reason: errorMessage(error) };
      }
    },
    UNTRUSTED_FRAME,
  );
}

function drawDemo(rect: unknown, deps: Deps): { ok: boolean; reason?: string } {
  const win = deps.getWin();
  if (!win || win.isDestroyed()) return { ok: false, reason: "no-window" };
  const target = demoTarget({
    rect,
    contentBounds: win.getContentBounds(),
    zoom: attempt(() => win.webContents.getZoomFactor()) ?? 1,
    displayFor: (bounds) => deps.screen.getDisplayMatching(bounds),
  });
  const beats = target ? buildOnboardingDemoBeats({ ...target, skin: deps.skin() }) : [];
  if (!target || beats.length === 0) return { ok: false, reason: "no-target" };
  deps.showOverlayScene(
    { beats, holdForTurn: true, lane: "teach" }, // drawn with the pen, and not ringed a second time
    { coordScale: 1, spoken: deps.ttsWillSpeak(), sceneDisplay: target.display },
  );
  deps.armOnboardingDemo(win, target.display);
  return { ok: true };
}
