/**
 * NAME     cursor-ticker: sends the pointer position to every overlay, ten times a second
 * PURPOSE  A note can follow the pointer, and Moxel's flights can start from it, on any display.
 * SCOPE    Exports createCursorTicker for the fleet, and overlayLocalDip, which also answers the pages' requests; TICK_MS for
 *          a test.
 * NOTES    Runs only while a scene is up, so an idle app has no wake-ups. Only a page knows when its scene has ended,
 *          so a page without one answers a tick with "idle".
 */
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { Bounds, Display, Point, ShellWindow } from "#main/shell/contract.ts";

export const TICK_MS = 100;

export interface CursorTicker {
  startMoxelCursorTicker(): void;
  stopMoxelCursorTicker(): void;
  /** The overlay had no scene at a tick of that run. The ticker stops once no overlay has one. */
  noteCursorIdle(win: ShellWindow, run: unknown): void;
  /** False once the window has reported that it shows no scene. */
  hasScene(win: ShellWindow): boolean;
}

interface Deps {
  clock: Pick<Clock, "every">;
  cursor(): Point;
  forEachOverlay(visit: (win: ShellWindow, display: Display) => void): void;
  tell(win: ShellWindow, tick: Point & { run: number }): void;
}

export function createCursorTicker(deps: Deps): CursorTicker {
  let end: (() => void) | null = null;
  /** Increases with every scene, so that a late "idle" does not stop the ticks of a newer one. */
  let run = 0;
  const idle = new Set<ShellWindow>();

  function stop(): void {
    end?.();
    end = null;
    idle.clear();
  }

  function tick(): void {
    const cursor = attempt(() => deps.cursor());
    if (!cursor) return;
    let isNeeded = false;
    deps.forEachOverlay((win, { bounds }) => {
      if (idle.has(win)) return;
      isNeeded = true;
      const at = overlayLocalDip(cursor, bounds);
      if (at) deps.tell(win, { ...at, run });
    });
    if (!isNeeded) stop();
  }

  return {
    startMoxelCursorTicker() {
      run++;
      idle.clear();
      end ??= deps.clock.every(TICK_MS, tick);
    },
    stopMoxelCursorTicker: stop,
    noteCursorIdle(win, ofRun) {
      if (end && ofRun === run) idle.add(win);
    },
    hasScene: (win) => end !== null && !idle.has(win),
  };
}

/** Converts a global point to a display's own points. */
export function overlayLocalDip(
  pos: Point | null,
  display: Partial<Bounds> | null | undefined,
): Point | null {
  if (!pos || !Number.isFinite(pos.x) || !Number.isFinite(pos.y)) return null;
  const { x = Number.NaN, y = Number.NaN } = display ?? {};
  return Number.isFinite(x) && Number.isFinite(y) ? { x: pos.x - x, y: pos.y - y } : { ...pos };
}
