/**
 * NAME     quit-guard: marks a quit and ends the process if the orderly quit hangs
 * PURPOSE  A window created during quit, or a page that blocks unloading, would keep the app
 *          running.
 * SCOPE    createQuitGuard, QUIT_GRACE_MS; one guard in the composition root
 */
import { type Clock, systemClock } from "#main/shared/clock.ts";

/** Long enough for a page's last save, short enough that macOS's Quit and Reopen still feels like one click. */
export const QUIT_GRACE_MS = 8_000;

export interface QuitGuard {
  begin(): void;
  /** Once true, never false again. */
  quitting(): boolean;
}

interface Deps {
  /** Exits immediately, bypassing the orderly quit. */
  exit?: (code: number) => void;
  clock?: Pick<Clock, "after">;
  graceMs?: number;
}

export function createQuitGuard(deps: Deps = {}): QuitGuard {
  const { exit, clock = systemClock, graceMs = QUIT_GRACE_MS } = deps;
  let quitting = false;
  return {
    begin() {
      if (quitting) return;
      quitting = true;
      if (exit) clock.after(graceMs, () => exit(0));
    },
    quitting: () => quitting,
  };
}
