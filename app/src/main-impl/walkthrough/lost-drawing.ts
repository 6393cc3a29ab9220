/**
 * NAME     lost-drawing: ends an answer whose overlay window has gone
 * PURPOSE  Unplugging or scaling a display removes what was drawn on it. The user is told, instead of waiting for the rest.
 * SCOPE    endLostDrawings, for on-screen.ts. A guided session paints its step again instead.
 */
import type { Core } from "../core/contract.ts";

const LOST = "I lost my drawing when the screen changed. Ask me again.";

interface Deps {
  overlays: {
    fleet: Pick<Core["overlays"]["fleet"], "onBuilt" | "moxelOverlayEntryForWindow" | "hasScene">;
    scenes: Pick<Core["overlays"]["scenes"], "lastSceneDisplay">;
  };
  quitting: () => boolean;
  isGuiding: () => boolean;
  endAnswer: () => void;
  tell: (message: string) => void;
}

export function endLostDrawings(deps: Deps): void {
  const { fleet, scenes } = deps.overlays;
  fleet.onBuilt((win) => {
    const displayId = fleet.moxelOverlayEntryForWindow(win)?.display.id;
    win.on("closed", () => {
      const isLost = fleet.hasScene(win) && scenes.lastSceneDisplay()?.id === displayId;
      if (!isLost || deps.quitting() || deps.isGuiding()) return;
      deps.endAnswer();
      deps.tell(LOST);
    });
  });
}
