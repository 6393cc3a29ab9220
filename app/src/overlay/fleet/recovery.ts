/**
 * NAME     recovery: replaces an overlay whose page died, hung or never loaded
 * PURPOSE  what stood on it goes up again on the new one, and a page that keeps dying can't keep the computer busy
 * SCOPE    createRecovery, for the fleet
 */
import type { Clock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";

const log = createLog("moxel-overlay");

export const OVERLAY_RECOVER_WINDOW_MS = 60_000;
/** For all overlays together: a graphics driver that restarts takes down every display's page at once. */
export const OVERLAY_RECOVER_MAX = 8;

export type Failure = "gone" | "unresponsive" | "failed-load" | "retry";

export interface Recovery<Win> {
  /** True when the window was replaced. */
  recover(win: Win, why: Failure): boolean;
  /** Its page has failed too often and waits for another try. */
  isDead(win: Win): boolean;
}

interface Deps<Win> {
  clock: Pick<Clock, "monotonic" | "after">;
  quitting(): boolean;
  /** Still one of the fleet's, and alive. */
  holds(win: Win): boolean;
  /** Puts a new window in its place and moves over what it showed. The old one is destroyed afterwards. */
  replace(win: Win): void;
  /** What stood on the window can't be shown any more. */
  lost(win: Win): void;
}

export function createRecovery<Win>(deps: Deps<Win>): Recovery<Win> {
  const dead = new Set<Win>();
  let rebuilds: number[] = [];

  function recover(win: Win, why: Failure): boolean {
    if (deps.quitting()) return false;
    if (!deps.holds(win)) {
      dead.delete(win);
      return false;
    }
    const now = deps.clock.monotonic();
    rebuilds = rebuilds.filter((at) => now - at < OVERLAY_RECOVER_WINDOW_MS);
    if (rebuilds.length >= OVERLAY_RECOVER_MAX) {
      waitForRetry(win, why);
      return false;
    }
    rebuilds.push(now);
    dead.delete(win);
    log.error(`page ${why}: rebuilding the overlay`);
    deps.replace(win);
    return true;
  }

  function waitForRetry(win: Win, why: Failure): void {
    if (dead.has(win)) return;
    dead.add(win);
    deps.lost(win);
    log.error(`page ${why} again: waiting before another rebuild`);
    deps.clock.after(OVERLAY_RECOVER_WINDOW_MS, () => {
      dead.delete(win);
      recover(win, "retry");
    });
  }

  return { recover, isDead: (win) => dead.has(win) };
}
