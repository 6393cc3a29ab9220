/**
 * NAME     paint-step: shows a walkthrough's step on the display under the pointer
 * PURPOSE  The step appears on one display only, with its ring on the control that the planner saw.
 * SCOPE    createStepPainter, which makes a session's `paintScene`.
 * NOTES    It takes no screenshot: the previous step's ink would be mistaken for the page's text.
 */
import type { OverlayShow } from "#bridge/types/overlay.ts";
import { dipToSceneLocal } from "#main/moxel/grounding/action-scene.ts";
import type { CompanionSession, StepScene } from "#main/moxel/walkthrough/index.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Display, Displays } from "#main/shell/contract.ts";
import type { OverlayFleet } from "#main/overlay/fleet/index.ts";
import { type ReadTarget, targetsInPixels } from "#main/overlay/scene-delivery/beat-coordinates.ts";

interface Deps {
  screen: Pick<Displays, "getCursorScreenPoint" | "getPrimaryDisplay">;
  overlays: Pick<
    OverlayFleet,
    | "overlayForPoint"
    | "ensureMoxelOverlay"
    | "forEachMoxelOverlay"
    | "sendOverlayEvent"
    | "tellOverlay"
    | "startMoxelCursorTicker"
  >;
  /** Later target refreshes use this display. */
  setSceneDisplay: (display: Display) => void;
  /** The last read that a turn or a question made. */
  lastRead: () => { targets: readonly ReadTarget[] } | null;
  /** Whether the page beneath is light; null if unknown. */
  lightBg: () => boolean | null;
  ttsWillSpeak: () => boolean;
  /** Stops the previous step's speech. */
  hush: () => void;
}

export function createStepPainter(deps: Deps) {
  const { screen, overlays } = deps;

  return function _paintCompanionScene(
    scene: StepScene,
    session: CompanionSession | null,
    { isAgain = false } = {},
  ): void {
    const { beats = [] } = scene;
    const cursor = attempt(() => screen.getCursorScreenPoint());
    if (beats.length === 0 || !cursor) return;
    const entry = overlays.overlayForPoint(cursor.x, cursor.y);
    const win = entry?.win ?? overlays.ensureMoxelOverlay();
    const display = entry?.display ?? screen.getPrimaryDisplay();
    if (!win || win.isDestroyed()) return;
    deps.setSceneDisplay(display);

    const { size, scaleFactor } = display;
    const by = scaleFactor || 1;
    const viewBox = { w: Math.round(size.width * by), h: Math.round(size.height * by) };
    const at = dipToSceneLocal(cursor, display);
    const cursorPos = { x: Math.round(at.x), y: Math.round(at.y) };
    const isInView = isWithin(cursorPos, viewBox);
    const read = session?.lastObservation ?? deps.lastRead();
    if (!isAgain) deps.hush();
    overlays.sendOverlayEvent(win, "overlay:show", {
      beats,
      ...(isAgain && { paintedCount: beats.length }), // a repaint is neither animated nor spoken
      viewBox,
      ...(isInView && { cursorPos }),
      axTargets: targetsInPixels({ beats }, read, display),
      session: session?.toJSON() ?? null,
      spoken: deps.ttsWillSpeak(),
      lightBg: deps.lightBg(),
    });
    overlays.forEachMoxelOverlay((other) => {
      if (other !== win) overlays.tellOverlay(other, "overlay:clear", {});
    });
    overlays.startMoxelCursorTicker();
  };
}

function isWithin({ x, y }: { x: number; y: number }, { w, h }: OverlayShow["viewBox"]): boolean {
  return x >= 0 && y >= 0 && x <= w && y <= h;
}
