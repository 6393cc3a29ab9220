/**
 * NAME     wire: the parts of the screen that the user points out himself
 * PURPOSE  he drags over what he means, with the marking keys held or after a shortcut, and is told about it
 * SCOPE    services.markSurface, drawMode, regionAsk and selectionHolds; typed part takeMarkedArea
 */
import { registerDrawIpc, type TalkDrawing } from "#main/overlay/ipc/draw.ts";
import { bandTable } from "#main/overlay/gates/overlay-layer.ts";
import { createMarkSurface, type MarkSurface } from "#main/overlay/mark-window.ts";
import { platform } from "#main/platform/index.ts";
import type { TypedTurnParts } from "#main/answer/lane.ts";
import { createDrawMode, type DrawMode, type RegionAsk } from "#main/overlay/draw-mode.ts";
import { createRegionAsk, shrinkPicture } from "./region-ask.ts";
import type { Root } from "../root.ts";
import type {} from "../answer/wire.ts";
import type {} from "../input/wire.ts";
import type {} from "../overlay/wire.ts";
import type {} from "../screen/wire.ts";
import type {} from "../answer/wire-typed.ts";
import type {} from "../window/window-surface.ts";

declare module "../state.ts" {
  interface Services {
    markSurface: MarkSurface;
    drawMode: DrawMode;

    regionAsk: RegionAsk;
    talkDrawing: TalkDrawing;
    /** An area that was marked with the keys held: x, y, w and h in global points, not yet looked at. */
    onMarkRegion: (area: unknown) => unknown;
  }
}

export function onReady(root: Root): void {
  const { services, shell, state, clock, channels } = root;
  const markSurface = createMarkSurface({
    BrowserWindow: shell.BrowserWindow,
    screen: shell.screen,
    clock,
    area: () => platform().overlay,
    topBand: () => bandTable(platform().overlay.bandTable()).top,
    onRegion: (area) => services.onMarkRegion?.(area),
  });
  const drawMode = createDrawMode({
    screen: shell.screen,
    overlays: () => services.overlays ?? null,
    escape: () => services.escape ?? null,
    regionAsk: () => services.regionAsk ?? null,
    closeBoard: () => services.teachingBoard?.close("select"),
    capture: () => services,
    notice: (message) => root.send("notice", { message }),
  });
  const regionAsk = createRegionAsk({
    isBusy: () => state.busy,
    answer: (question) => services.answerLane?.("ask", question),
    displayId: () => shell.screen.getPrimaryDisplay().id,
    shrink: shrinkPicture(shell.nativeImage),
  });
  services.regionAsk = regionAsk;
  Object.assign(services.typedParts ?? {}, {
    takeMarkedArea: () => regionAsk.take(),
  } satisfies Partial<TypedTurnParts>);
  services.typedTurn?.onAnswer((moment) => {
    if (moment === "ended") regionAsk.next();
  });
  root.onAccountMove("forget", () => regionAsk.unpin());
  services.markSurface = markSurface;
  services.markingWindow = () => markSurface.window();
  services.markChord ??= {
    hold() {
      if (root.quitting()) return;
      markSurface.show();
      services.readAhead?.(); // he will be asked about what stands there
    },
    release: () => void markSurface.hide(),
  };
  services.drawMode = drawMode;
  services.selectionHolds = () =>
    markSurface.isUp() || drawMode.selecting() || (services.talkDrawing?.active() ?? false);
  services.onShortcut?.("draw", () => drawMode.enterDrawMode("select"));
  root.onQuit("overlays", () => markSurface.hide());

  registerDrawIpc({
    channels,
    fromTrustedFrame: root.fromTrustedFrame,
    fromTrustedAppFrame: root.fromTrustedAppFrame,
    startFromSettings() {
      services.windowSurface?._dismissWindowSurface();
      drawMode.enterDrawMode("select");
    },
    askAbout: (corners) => drawMode.askAbout(corners),
    captured({ id }, ok) {
      const page = [...state.overlays.values()].find(({ webContents }) => webContents.id === id);
      if (page) services.overlays?.tellOverlay(page, "overlay:region-captured", { ok });
    },
    talkDrawing: () => services.talkDrawing ?? null,
    ended: () => drawMode._endDrawEscape(),
    markSurface,
  });
}
