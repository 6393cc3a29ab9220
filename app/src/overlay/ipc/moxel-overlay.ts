/**
 * NAME     moxel-overlay: handles the main window's requests to draw on the overlays
 * PURPOSE  Shows and clears a typed answer's drawing and greeting.
 * SCOPE    Exports registerMoxelOverlayIpc.
 * NOTES    Scale, lightness, page map and requested mark come from the main process; the page's values are ignored.
 */
import type { PageMap, SceneBeat } from "#bridge/types/overlay.ts";
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { isRecord } from "#main/shared/values.ts";
import type { Display, ShellWindow } from "#main/shell/contract.ts";
import type { Beat, Point } from "#page/lib/moxel/script/beats/beat.ts";

const log = createLog("moxel:overlay");

/** What is known from the capture taken for the typed question. */
export interface AskView {
  /** Native pixels per pixel of the picture; 1 without one. */
  coordScale: number;
  lightBg: boolean | null;
  page: PageMap | null;
  /** The kind of mark that the question asked for. */
  asked: string | null;
  /** The display that was captured. The drawing goes there. */
  display: Display | null;
}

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
  scenes: {
    showOverlayScene(
      scene: { beats: readonly SceneBeat[]; lane?: string; append?: boolean; asked?: string },
      options: {
        livePointer: boolean;
        coordScale: number;
        spoken: boolean;
        lightBg: boolean | null;
        occupancy: PageMap | null;
        sceneDisplay: Display | null;
      },
    ): void;
    clearTurnSceneDisplay(): void;
  };
  ask: () => AskView;
  /** True while a task is acting in another app. Its pointer and its Stop stay on the overlays. */
  isRunLive: () => boolean;
  /** Whether the answer will be spoken aloud. */
  ttsWillSpeak: () => boolean;
  /** Checks each mark against the element that its label names. */
  checkLabels: (beats: readonly Beat[]) => readonly SceneBeat[];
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

  const fromLoudFrame: SenderCheck = (event) => {
    const isTrusted = fromTrustedFrame(event);
    if (!isTrusted) log.warn("show refused — untrusted frame");
    return isTrusted;
  };
  channels.listen("moxel:overlay:show", fromLoudFrame, (_event, drawing) => {
    const { beats: sent, lane, append } = isRecord(drawing) ? drawing : {};
    const beats = Array.isArray(sent) ? sent.filter(isBeat) : [];
    log.debug(`show received beats=${beats.length}`);
    const { asked, page, display, ...picture } = deps.ask();
    scenes.showOverlayScene(
      {
        beats: attempt(() => deps.checkLabels(beats)) ?? beats,
        ...(typeof lane === "string" && lane !== "" && { lane }),
        ...(append === true && { append }),
        ...(asked && { asked }),
      },
      {
        ...picture,
        livePointer: true,
        spoken: attempt(deps.ttsWillSpeak) ?? false,
        occupancy: page,
        sceneDisplay: display,
      },
    );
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

function isBeat(value: unknown): value is Beat {
  if (!isRecord(value)) return false;
  const { kind, shape, coords, label, text, token, x, y } = value;
  const isPlaced = Number.isFinite(x) && Number.isFinite(y);
  switch (kind) {
    case "shape":
      return typeof shape === "string" && typeof label === "string" && isPoints(coords);
    case "copy":
      return isPoints(coords) && coords.length === 2;
    case "text":
      return isPlaced && typeof text === "string";
    case "narrate":
    case "msg":
    case "step":
      return typeof text === "string";
    case "target":
      return typeof token === "string" && typeof label === "string";
    case "lang":
      return typeof value["lang"] === "string";
    case "point":
      return isPlaced || value["none"] === true || value["anchor"] === "target";
    default:
      return false;
  }
}

function isPoints(value: unknown): value is Point[] {
  const isPoint = (one: unknown) =>
    Array.isArray(one) && one.length === 2 && one.every(Number.isFinite);
  return Array.isArray(value) && value.every(isPoint);
}
