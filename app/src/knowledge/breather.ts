/**
 * NAME     breather: keeps the event loop running during long work
 * PURPOSE  Moxel keeps moving and listening while thousands of documents load.
 * SCOPE    Exports createBreather, for the corpus and its readers.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { type Clock, systemClock } from "#main/shared/clock.ts";

const TURN_MS = 8;

/** Returns a function to await after each small piece of work. It gives the loop a turn when one is due. */
export function createBreather(clock: Pick<Clock, "monotonic"> = systemClock): () => Promise<void> {
  let since = clock.monotonic();
  return async () => {
    if (clock.monotonic() - since < TURN_MS) return;
    await nextTurn();
    since = clock.monotonic();
  };
}
