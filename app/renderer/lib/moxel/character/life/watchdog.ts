/**
 * NAME     watchdog: notices a life that keeps throwing, or whose ticks are slow
 * PURPOSE  Decoration must never make a page stutter, so such a life is stopped for good.
 * SCOPE    Exports createWatchdog and its limits.
 */
import { attempt } from "#page/lib/common/attempt.ts";

export type TripReason = "errors" | "slow";

export interface Watchdog {
  threw(): void;
  ticked(costMs: number): void;
  stats(): { p95Ms: number; errors: number; failed: TripReason | null };
}

export const WATCHDOG = Object.freeze({ errors: 3, windowMs: 60_000, p95Ms: 4 });
const RING_TICKS = 240;
/** With this many ticks over budget in a full ring, its 95th percentile is over budget. */
export const SLOW_TICKS = RING_TICKS - Math.ceil(0.95 * RING_TICKS) + 1;

/** Calls `onTrip` at most once. */
export function createWatchdog(now: () => number, onTrip: (reason: TripReason) => void): Watchdog {
  const costs: number[] = [];
  let throwTimes: number[] = [];
  let [errors, ticks, slowTicks] = [0, 0, 0];
  let failed: TripReason | null = null;

  function trip(reason: TripReason): void {
    if (failed) return;
    failed = reason;
    onTrip(reason);
  }

  return {
    threw() {
      errors++;
      const at = attempt(now) ?? 0;
      throwTimes = [...throwTimes.filter((time) => at - time < WATCHDOG.windowMs), at];
      if (throwTimes.length >= WATCHDOG.errors) trip("errors");
    },
    ticked(costMs) {
      const cost = Number.isFinite(costMs) && costMs > 0 ? costMs : 0;
      const slot = ticks++ % RING_TICKS;
      if ((costs[slot] ?? 0) > WATCHDOG.p95Ms) slowTicks--;
      if (cost > WATCHDOG.p95Ms) slowTicks++;
      costs[slot] = cost;
      if (ticks >= RING_TICKS && slowTicks >= SLOW_TICKS) trip("slow");
    },
    stats() {
      const p95Ms = costs.toSorted((a, b) => a - b)[Math.ceil(0.95 * costs.length) - 1] ?? 0;
      return { p95Ms, errors, failed };
    },
  };
}
