/**
 * NAME     cursor-ticker: sends the pointer position to every overlay, ten times a second
 * PURPOSE  A note can follow the pointer, and Moxel's flights can start from it, on any display.
 * SCOPE    Exports createCursorTicker for the fleet, and overlayLocalDip, which also answers the pages' requests.
 * NOTES    Runs only while a scene is up, so an idle app has no wake-ups.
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
      const at = overlayLocalDip(cursor, bounds);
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

/** Converts a global point to a display's own points. */
export function overlayLocalDip(
  pos: Point | null,
  display: Partial<Bounds> | null | undefined,
): Point | null {
  if (!pos || !Number.isFinite(pos.x) || !Number.isFinite(pos.y)) return null;
  const { x = Number.NaN, y = Number.NaN } = display ?? {};
  return Number.isFinite(x) && Number.isFinite(y) ? { x: pos.x - x, y: pos.y - y } : { ...pos };
}
