/**
 * NAME     make-room: tells the overlays where the app's other windows have input areas
 * PURPOSE  Moxel and the cards are above those windows and must not cover their controls.
 * SCOPE    Exports createMakeRoom, for the panel, the main window and the Edit Studio.
 */
import type { Bounds, ShellWindow } from "#main/shell/contract.ts";
import type { OverlayFleet } from "./index.ts";

/** The main window's question box plus a margin, measured from the window's bottom edge. */
const ASK_BOX = { top: 72, height: 56 };
/** The Edit Studio's question box with the latest answer and its Undo, in the window's lower right corner. */
const STUDIO_ASK_BOX = { width: 320, height: 184 };

type Place = "overlay:panel" | "overlay:ask-box" | "overlay:studio";

export interface MakeRoom {
  /** In global points; null once the panel has closed. */
  forPanel(at: Bounds | null): void;
  /** Tracks the main window while its page shows the question box. Call it again when that changes. */
  forAskBox(main: ShellWindow, isShown: boolean): void;
  /**
   * Tracks the Edit Studio's window while it is in front. `asks`: its page shows the question box now. Call it again
   * once the window shows something else.
   */
  forStudio(studio: ShellWindow, asks: () => boolean): void;
}

export function createMakeRoom(
  overlays: Pick<OverlayFleet, "primaryOverlay" | "informOverlay" | "onBuilt">,
): MakeRoom {
  const taken = new Map<Place, Bounds>();
  const tracked = new WeakSet<ShellWindow>();
  const asking = new WeakSet<ShellWindow>();

  function tell(win: ShellWindow, place: Place): void {
    const { x, y } = win.getBounds();
    const at = taken.get(place);
    const box = at ? { x: at.x - x, y: at.y - y, w: at.width, h: at.height } : null;
    overlays.informOverlay(win, place, { at: box });
  }
  function take(place: Place, at: Bounds | null): void {
    if (at) taken.set(place, at);
    else taken.delete(place);
    const home = overlays.primaryOverlay();
    if (home) tell(home, place);
  }
  overlays.onBuilt((win) => {
    for (const place of taken.keys()) tell(win, place);
  });

  return {
    forPanel: (at) => take("overlay:panel", at),
    forAskBox(main, isShown) {
      if (isShown) asking.add(main);
      else asking.delete(main);
      const look = () => {
        const isAsking = isInSight(main) && asking.has(main);
        take("overlay:ask-box", isAsking ? askBoxOf(main) : null);
      };
      look();
      if (tracked.has(main)) return;
      tracked.add(main);
      for (const event of MOVES) main.on(event, look);
    },
    forStudio(studio, asks) {
      const look = () => {
        const isAsking = isInSight(studio) && studio.isFocused() && asks();
        take("overlay:studio", isAsking ? studioAskBoxOf(studio) : null);
      };
      look();
      if (tracked.has(studio)) return;
      tracked.add(studio);
      for (const event of [...MOVES, "focus", "blur"] as const) studio.on(event, look);
    },
  };
}

const MOVES = ["show", "hide", "move", "resize", "minimize", "restore", "closed"] as const;

function isInSight(win: ShellWindow): boolean {
  return !win.isDestroyed() && win.isVisible() && !win.isMinimized();
}

function askBoxOf(main: ShellWindow): Bounds {
  const { x, y, width, height } = main.getBounds();
  return { x, y: y + height - ASK_BOX.top, width, height: ASK_BOX.height };
}

function studioAskBoxOf(studio: ShellWindow): Bounds {
  const { x, y, width, height } = studio.getBounds();
  const box = STUDIO_ASK_BOX;
  return { ...box, x: x + width - box.width, y: y + height - box.height };
}
