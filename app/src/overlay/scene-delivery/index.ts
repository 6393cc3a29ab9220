/**
 * NAME     scene-delivery: delivers a scene to the overlay of its display
 * PURPOSE  Every drawing and caption is positioned, scaled and shown in the same way.
 * SCOPE    Exports createSceneDelivery.
 * NOTES    A turn's scenes are pinned to the display that it captured. A new turn clears the pin before capturing.
 */
import type { OverlayShow, PageMap, SceneBeat, SceneTarget } from "#bridge/types/overlay.ts";
import { dipToSceneLocal } from "#main/moxel/grounding/action-scene.ts";
import type { Display, Displays } from "#main/shell/contract.ts";
import type { OverlayFleet } from "../fleet/index.ts";
import {
  scaleBeatCoords,
  squaresOnInk,
  groundedInPixels,
  hasOpenTarget,
  type ReadTarget,
  targetsInPixels,
  type TurnFrame,
} from "./beat-coordinates.ts";
import { createFrameReaders, type FrameReaders, type PageTools } from "./frame-readers.ts";

/** The caller's part of a scene. The coordinate frame is added here. */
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
  /** The scene is tied to no capture, and goes to the display under the pointer. */
  livePointer?: boolean;
  sceneDisplay?: Display | null;
}

export interface SceneDelivery extends FrameReaders {
  showOverlayScene(scene: SceneToShow, options?: SceneOptions): void;
  /** The display that this turn's picture was taken of. */
  pinTurnSceneDisplay(display: Display): void;
  clearTurnSceneDisplay(): void;
  /** An answer without a drawing has no scene, but belongs on this display too. */
  turnSceneDisplay(): Display | null;
  /** What this turn's model saw; null as a new turn starts. */
  setTurnFrame(frame: TurnFrame | null): void;
  /** Returns the display of the last scene, to which targets refer. */
  lastSceneDisplay(): Display | null;
  /** Called when a walkthrough has painted its own step on a display. */
  setLastSceneDisplay(display: Display): void;
}

interface Deps {
  screen: Pick<Displays, "getCursorScreenPoint" | "getDisplayNearestPoint">;
  nativeImage: Parameters<typeof createFrameReaders>[0]["nativeImage"];
  overlays: Pick<
    OverlayFleet,
    | "overlayForDisplay"
    | "ensureMoxelOverlay"
    | "moxelOverlayEntryForWindow"
    | "forEachMoxelOverlay"
    | "sendOverlayEvent"
    | "tellOverlay"
    | "startMoxelCursorTicker"
  >;
  tools: () => PageTools | null;
  /** Returns this turn's read of the frontmost app. */
  lastRead(): { targets: readonly ReadTarget[] } | null;
  /** Called for every scene that is shown. */
  shown: (scene: SceneToShow) => void;
}

const INK = new Set<SceneBeat["kind"]>(["shape", "text", "target", "point"]);

export function createSceneDelivery(deps: Deps): SceneDelivery {
  const { screen, overlays } = deps;
  let pinned: Display | null = null;
  let last: Display | null = null;
  let _talkFrame: TurnFrame | null = null;
  /** The read whose elements the live scene has received. */
  let sentRead: object | null = null;

  const cursorDisplay = () => screen.getDisplayNearestPoint(screen.getCursorScreenPoint());

  return {
    ...createFrameReaders({
      nativeImage: deps.nativeImage,
      tools: deps.tools,
      displayScale: () => cursorDisplay().scaleFactor || 1,
    }),

    showOverlayScene(scene, options = {}) {
      const { coordScale = 1, sceneDisplay, livePointer, occupancy, ...flags } = options;
      const wanted = sceneDisplay ?? (livePointer ? null : pinned);
      const entry =
        overlays.overlayForDisplay(wanted) ??
        overlays.overlayForDisplay(cursorDisplay()) ??
        overlays.moxelOverlayEntryForWindow(overlays.ensureMoxelOverlay());
      if (!entry) return;
      const { win, display } = entry;
      last = display;

      // A typed question has no picture here, and an older turn's must not be used.
      const squared = squaresOnInk(
        scene,
        livePointer ? null : _talkFrame,
        deps.tools()?.squareOnInk ?? null,
      );
      const placed = groundedInPixels(scaleBeatCoords(squared, coordScale), display);
      const { size, scaleFactor } = display;
      const viewBox = {
        w: Math.round(size.width * scaleFactor),
        h: Math.round(size.height * scaleFactor),
      };
      const cursorPos = pointerIn(display, viewBox);
      if (!scene.append) {
        // Otherwise two displays would draw and speak two scenes at once.
        overlays.forEachMoxelOverlay((other) => {
          if (other !== win) overlays.tellOverlay(other, "overlay:clear", { keepAct: true });
        });
      }
      overlays.sendOverlayEvent(win, "overlay:show", {
        ...placed,
        ...flags,
        coordScale,
        viewBox,
        axTargets: elementsFor(placed, { append: scene.append === true, occupancy, display }),
        ...(livePointer && { livePointer }),
        ...(occupancy && { occupancy }),
        ...(cursorPos && { cursorPos }),
      });
      overlays.startMoxelCursorTicker();
      deps.shown(scene);
    },

    pinTurnSceneDisplay(display) {
      pinned = display;
    },
    clearTurnSceneDisplay() {
      pinned = null;
    },
    turnSceneDisplay: () => pinned,
    setTurnFrame(next) {
      _talkFrame = next;
    },
    lastSceneDisplay: () => last,
    setLastSceneDisplay(display) {
      last = display;
    },
  };

  /** Sent once per scene, and again with each mark that is still to be placed. */
  function elementsFor(
    scene: Pick<OverlayShow, "beats">,
    about: { append: boolean; occupancy: PageMap | null | undefined; display: Display },
  ): Record<string, SceneTarget> | null {
    if (!about.append) sentRead = null;
    const read = deps.lastRead();
    // The teaching board covers the app.
    const isDrawn = scene.beats.some(({ kind }) => INK.has(kind)) && !about.occupancy?.board;
    if (!hasOpenTarget(scene) && (!isDrawn || read === sentRead)) return null;
    sentRead = read;
    return targetsInPixels(scene, read, about.display);
  }

  function pointerIn(
    display: Display,
    { w, h }: OverlayShow["viewBox"],
  ): OverlayShow["cursorPos"] | null {
    const at = dipToSceneLocal(screen.getCursorScreenPoint(), display);
    const [x, y] = [Math.round(at.x), Math.round(at.y)];
    return x >= 0 && y >= 0 && x <= w && y <= h ? { x, y } : null;
  }
}
