/**
 * NAME     breather: keeps the event loop running during long work
 * PURPOSE  Moxel keeps moving and listening while thousands of documents load.
 * SCOPE    Exports createBreather, for the corpus and its readers.
 */
import { setImmediate as nextTurn } from "node:timers/promises";

const TURN_MS = 8;

/** Returns a function to await after each small piece of work. It gives the loop a turn when one is due. */
export function createBreather(): () => Promise<void> {
  let since = performance.now();
  return async () => {
    if (performance.now() - since < TURN_MS) return;
    await nextTurn();
    since = performance.now();
  };
}
