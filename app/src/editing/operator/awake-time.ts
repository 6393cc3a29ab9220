/**
 * NAME     awake-time: a time limit that a sleeping computer does not use up
 * PURPOSE  Nobody taps a card and no editor renders in its sleep, so both still have their time after it.
 */
import type { Clock } from "#main/shared/clock.ts";

/** What one look can take. A longer gap means that the computer slept. */
const MAX_GAP_MS = 60_000;

export interface AwakeTime {
  /** Called at each look, at least once a minute. With `limit`, the time is over earlier. */
  isOver: (limit?: number) => boolean;
  restart: () => void;
}

export function startAwakeTime(clock: Clock, ms: number): AwakeTime {
  let spent = 0;
  let last = clock.now();
  return {
    isOver(limit = ms) {
      const now = clock.now();
      spent += Math.min(Math.max(now - last, 0), MAX_GAP_MS);
      last = now;
      return spent >= Math.min(limit, ms);
    },
    restart: () => void (spent = 0),
  };
}
