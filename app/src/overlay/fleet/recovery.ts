/**
 * NAME     recovery: replaces an overlay whose page crashed, hung or failed to load
 * PURPOSE  Its content is shown again on the new window, and repeated crashes are rate-limited.
 * SCOPE    Exports createRecovery, for the fleet.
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
  /** True if its page has failed too often and is waiting for a retry. */
  isDead(win: Win): boolean;
}

interface Deps<Win> {
  clock: Pick<Clock, "monotonic" | "after">;
  quitting(): boolean;
  /** True if the window is alive and still part of the fleet. */
  holds(win: Win): boolean;
  /** Builds a replacement and moves the content over, then destroys the old window. */
  replace(win: Win): void;
  /** Reports that the window's content can no longer be shown. */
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
