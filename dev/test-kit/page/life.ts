/**
 * NAME     life: a life core on a clock that the test moves
 * PURPOSE  Tests of Moxel's motion read a film of ticks instead of waiting for frames.
 * SCOPE    Exports openCore and peaksOf.
 */
import { type CoreOptions, createCore } from "#page/lib/moxel/character/life/core.ts";

/** The wall clock is this far ahead of the core's. */
export const WALL = 1_700_000_000_000;
const TICK_MS = 10;

export function openCore(options: Partial<CoreOptions> = {}) {
  let t = 0;
  const core = createCore({ seed: 7, now: () => t, wall: () => WALL + t, ...options });

  function tick() {
    t += TICK_MS;
    return { t, ...core.step(t), ...core.state() };
  }
  /** Returns every tick of the next `ms`. */
  const film = (ms: number) => Array.from({ length: ms / TICK_MS }, tick);
  /** Returns the last tick of the next `ms`. */
  const after = (ms: number) => (film(ms - TICK_MS), tick());
  return { core, film, after };
}

/** Returns the times at which a value has a local maximum above `least`. */
export function peaksOf<Tick extends { t: number }>(
  ticks: Tick[],
  read: (tick: Tick) => number,
  least: number,
): number[] {
  const values = ticks.map(read);
  const isPeak = (value = 0, before = Infinity, next = Infinity) =>
    value > least && value >= before && value > next;
  return ticks.filter((_, i) => isPeak(values[i], values[i - 1], values[i + 1])).map(({ t }) => t);
}
