/**
 * NAME     cursor-ticker: tells every overlay where the pointer is, ten times a second
 * PURPOSE  a note can stay beside the pointer and his flights start from it, on whichever display it is
 * SCOPE    createCursorTicker for the fleet; _overlayLocalDip also for the pages' own question
 * NOTES    it runs only while a scene is up: an app that rests pays for no wake-ups
 */
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { Bounds, Display, Point, ShellWindow } from "#main/shell/contract.ts";

const TICK_MS = 100;

export interface CursorTicker {
  startMoxelCursorTicker(): void;
  stopMoxelCursorTicker(): void;
}

interface Deps {
  clock: Pick<Clock, "every">;
  cursor(): Point;
  forEachOverlay(visit: (win: ShellWindow, display: Display) => void): void;
  tell(win: ShellWindow, at: Point): void;
}

export function createCursorTicker(deps: Deps): CursorTicker {
  let end: (() => void) | null = null;

  function tick(): void {
    const cursor = attempt(() => deps.cursor());
    if (!cursor) return;
    deps.forEachOverlay((win, { bounds }) => {
      const at = _overlayLocalDip(cursor, bounds);
      if (at) deps.tell(win, at);
    });
  }

  return {
    startMoxelCursorTicker() {
      end ??= deps.clock.every(TICK_MS, tick);
    },
    stopMoxelCursorTicker() {
      end?.();
      end = null;
    },
  };
}

/** A global point in a display's own points. */
export function _overlayLocalDip(
  pos: Point | null,
  display: Partial<Bounds> | null | undefined,
): Point | null {
  if (!pos || !Number.isFinite(pos.x) || !Number.isFinite(pos.y)) return null;
  const { x = Number.NaN, y = Number.NaN } = display ?? {};
  return Number.isFinite(x) && Number.isFinite(y) ? { x: pos.x - x, y: pos.y - y } : { ...pos };
}
