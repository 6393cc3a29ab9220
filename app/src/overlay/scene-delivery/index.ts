/**
 * NAME     index: brings a scene to the overlay of its display
 * PURPOSE  every drawing and every line he says on the screen is placed, framed and shown in one way
 * SCOPE    createSceneDelivery; everybody else reaches it as `services.scenes`
 * NOTES    a turn's scenes stay on the display its picture was taken of; a new turn drops that pin before it captures
 */
import type { OverlayShow, PageMap } from "#bridge/types/overlay.ts";
import { dipToSceneLocal } from "#main/moxel/grounding/action-scene.ts";
import type { Display, Displays } from "#main/shell/contract.ts";
import type { OverlayFleet } from "../fleet/index.ts";
import {
  _scaleBeatCoords,
  _squaresOnInk,
  groundedInPixels,
  type ReadTarget,
  targetsInPixels,
  type TurnFrame,
} from "./beat-coordinates.ts";
import { createFrameReaders, type FrameReaders, type PageTools } from "./frame-readers.ts";

/** What a caller says of a scene; its frame is added here. */
export type SceneToShow = Pick<
  OverlayShow,
  "beats" | "append" | "paintedCount" | "lane" | "asked" | "holdForTurn"
>;

export interface SceneOptions {
  /** Native pixels per pixel of the picture that the beats were placed on. */
  coordScale?: number;
  spoken?: boolean;
  lightBg?: boolean | null;
  occupancy?: PageMap | null;
  /** It belongs to no captured display, and goes where the pointer is. */
  livePointer?: boolean;
  sceneDisplay?: Display | null;
}

export interface SceneDelivery extends FrameReaders {
  _showOverlayScene(scene: SceneToShow, options?: SceneOptions): void;
  /** The display that this turn's picture was taken of. */
  pinTurnSceneDisplay(display: Display): void;
  _clearTurnSceneDisplay(): void;
  /** What this turn's model saw; null as a new turn starts. */
  setTurnFrame(frame: TurnFrame | null): void;
  /** The display that the last scene stands on: captions and targets are placed against it. */
  lastSceneDisplay(): Display | null;
  /** A walkthrough painted its own step there. */
  setLastSceneDisplay(display: Display): void;
}

interface Deps {
  screen: Pick<Displays, "getCursorScreenPoint" | "getDisplayNearestPoint">;
  nativeImage: Parameters<typeof createFrameReaders>[0]["nativeImage"];
  overlays: Pick<
    OverlayFleet,
    | "overlayForDisplay"
    | "ensureMoxelOverlay"
    | "_moxelOverlayEntryForWindow"
    | "forEachMoxelOverlay"
    | "sendOverlayEvent"
    | "tellOverlay"
    | "startMoxelCursorTicker"
  >;
  tools: () => PageTools | null;
  /** The turn's read of the app in front. */
  lastRead(): { targets: readonly ReadTarget[] } | null;
  /** Hears of every scene that is shown. */
  shown?: (scene: SceneToShow) => void;
}

export function createSceneDelivery(deps: Deps): SceneDelivery {
  const { screen, overlays } = deps;
  let pinned: Display | null = null;
  let last: Display | null = null;
  let _talkFrame: TurnFrame | null = null;

  const cursorDisplay = () => screen.getDisplayNearestPoint(screen.getCursorScreenPoint());

  return {
    ...createFrameReaders({
      nativeImage: deps.nativeImage,
      tools: deps.tools,
      displayScale: () => cursorDisplay().scaleFactor || 1,
    }),

    _showOverlayScene(scene, options = {}) {
      const { coordScale = 1, sceneDisplay, livePointer, occupancy, ...flags } = options;
      const wanted = sceneDisplay ?? (livePointer ? null : pinned);
      const entry =
        overlays.overlayForDisplay(wanted) ??
        overlays.overlayForDisplay(cursorDisplay()) ??
        overlays._moxelOverlayEntryForWindow(overlays.ensureMoxelOverlay());
      if (!entry) return;
      const { win, display } = entry;
      last = display;

      // a typed question has no picture of its own here: an older turn's must not serve
      const squared = _squaresOnInk(
        scene,
        livePointer ? null : _talkFrame,
        deps.tools()?.squareOnInk ?? null,
      );
      const placed = groundedInPixels(_scaleBeatCoords(squared, coordScale), display);
      const { size, scaleFactor } = display;
      const viewBox = {
        w: Math.round(size.width * scaleFactor),
        h: Math.round(size.height * scaleFactor),
      };
      const cursorPos = pointerIn(display, viewBox);
      if (!scene.append) {
        // two displays would draw and say two scenes at once
        overlays.forEachMoxelOverlay((other) => {
          if (other !== win) overlays.tellOverlay(other, "overlay:clear", { keepAct: true });
        });
      }
      overlays.sendOverlayEvent(win, "overlay:show", {
        ...placed,
        ...flags,
        coordScale,
        viewBox,
        axTargets: targetsInPixels(placed, deps.lastRead(), display),
        ...(livePointer && { livePointer }),
        ...(occupancy && { occupancy }),
        ...(cursorPos && { cursorPos }),
      });
      overlays.startMoxelCursorTicker();
      deps.shown?.(scene);
    },

    pinTurnSceneDisplay(display) {
      pinned = display;
    },
    _clearTurnSceneDisplay() {
      pinned = null;
    },
    setTurnFrame(next) {
      _talkFrame = next;
    },
    lastSceneDisplay: () => last,
    setLastSceneDisplay(display) {
      last = display;
    },
  };

  function pointerIn(
    display: Display,
    { w, h }: OverlayShow["viewBox"],
  ): OverlayShow["cursorPos"] | null {
    const at = dipToSceneLocal(screen.getCursorScreenPoint(), display);
    const [x, y] = [Math.round(at.x), Math.round(at.y)];
    return x >= 0 && y >= 0 && x <= w && y <= h ? { x, y } : null;
  }
}

/** The measured light of a page, as a scene carries it. */
export function _pageLight(measured: unknown): boolean | null {
  return typeof measured === "boolean" ? measured : null;
}
