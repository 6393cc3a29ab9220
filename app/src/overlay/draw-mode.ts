/**
 * NAME     draw-mode: a selection drawn on his own overlay
 * PURPOSE  the user drags over what he asks about, by a shortcut or while he holds the talk keys, and can always leave it
 * SCOPE    createDrawMode; `services.drawMode` for the talk chord and for whoever must not disturb a selection
 * NOTES    the picture that an area is cut from is the main display's, so nothing is selected anywhere else
 */
import type { EscapeOwner } from "#main/app/escape-owner.ts";
import {
  isUsableRegion,
  type RegionBox,
  strokesBounds,
} from "#main/moxel/grounding/region-select.ts";
import type { ScreenCapture } from "#main/screen/capture/screen.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { Shell, ShellWindow } from "#main/shell/contract.ts";
import type { OverlayFleet } from "./fleet/index.ts";

const log = createLog("draw");

/** The turn that an area is asked in. */
export interface RegionAsk {
  /** The next turn carries this picture, and only that one. */
  pin(picture: string, box: RegionBox): void;
  /** An area that nobody has asked about is forgotten. */
  unpin(): void;
  /** Starts the turn about what is pinned. */
  ask(): Promise<void>;
}

export interface DrawMode {
  /** False when nothing can be selected now. */
  enterDrawMode(mode: "talk" | "select"): boolean;
  /** The selection is over, however it ended. */
  _endDrawEscape(): void;
  /** A selection holds the overlay. */
  selecting(): boolean;
  /** Cuts the area out of a picture of the screen and asks about it; false when there was nothing to cut. */
  askAbout(corners: unknown): Promise<boolean>;
}

interface Deps {
  screen: Pick<
    Shell["screen"],
    "getCursorScreenPoint" | "getDisplayNearestPoint" | "getPrimaryDisplay"
  >;
  overlays: () => OverlayFleet | null;
  escape: () => Pick<EscapeOwner, "claim" | "release"> | null;
  regionAsk: () => RegionAsk | null;
  /** A selection is a new question: what he teaches just now makes room. */
  closeBoard: () => void;
  capture: () => Partial<Pick<ScreenCapture, "captureScreenshot" | "cropDataUrl">>;
  notice: (message: string) => void;
}

export const OTHER_DISPLAY =
  "Selecting an area works on your main display for now. Move the pointer there and try again.";
const ESCAPE_NAME = "draw";

export function createDrawMode(deps: Deps): DrawMode {
  /** The overlay that a selection was asked for on; Escape is ours while there is one. */
  let selectingOn: ShellWindow | null = null;
  const watched = new WeakSet<ShellWindow>();

  function enterDrawMode(mode: "talk" | "select"): boolean {
    const overlays = deps.overlays();
    if (!overlays || !deps.regionAsk()) return false;
    const isSelect = mode === "select";
    try {
      if (!onMainDisplay()) {
        if (isSelect) deps.notice(OTHER_DISPLAY);
        return false;
      }
      const overlay = overlays.ensureMoxelOverlay();
      if (!overlay) return false;
      if (isSelect) beginSelect(overlay);
      const outcome = overlays.sendOverlayEvent(overlay, "overlay:draw-start", { mode });
      if (outcome !== "held" && outcome !== "skipped") return true;
    } catch (error) {
      log.error("no selection could be started:", error);
    }
    cancel();
    return false;
  }

  /** A display that cannot be looked up is taken for the main one. */
  function onMainDisplay(): boolean {
    const { screen } = deps;
    const pointed = attempt(() => screen.getDisplayNearestPoint(screen.getCursorScreenPoint()));
    return !pointed || pointed.id === screen.getPrimaryDisplay().id;
  }

  function beginSelect(overlay: ShellWindow): void {
    deps.regionAsk()?.unpin();
    attempt(deps.closeBoard);
    if (!watched.has(overlay)) {
      watched.add(overlay);
      const lost = () => {
        if (selectingOn === overlay) cancel();
      };
      overlay.once("closed", lost);
      overlay.on("unresponsive", lost);
      overlay.webContents.on("render-process-gone", lost);
    }
    selectingOn = overlay;
    deps.escape()?.claim(ESCAPE_NAME, cancel);
  }

  function cancel(): void {
    deps.overlays()?.forEachMoxelOverlay((win) => {
      deps.overlays()?.tellOverlay(win, "overlay:draw-cancel");
    });
    _endDrawEscape();
  }

  function _endDrawEscape(): void {
    selectingOn = null;
    deps.escape()?.release(ESCAPE_NAME);
  }

  async function askAbout(corners: unknown): Promise<boolean> {
    const regionAsk = deps.regionAsk();
    const { size, scaleFactor } = deps.screen.getPrimaryDisplay();
    const box = strokesBounds(corners, {
      maxW: size.width * scaleFactor,
      maxH: size.height * scaleFactor,
    });
    if (!regionAsk || !isUsableRegion(box)) return false;
    const { captureScreenshot, cropDataUrl } = deps.capture();
    const picture = cropDataUrl?.(await captureScreenshot?.(), box);
    if (!picture) return false;
    regionAsk.pin(picture, box);
    regionAsk.ask().catch((error: unknown) => log.error("the ask failed:", error));
    return true;
  }

  return { enterDrawMode, _endDrawEscape, selecting: () => selectingOn !== null, askAbout };
}
