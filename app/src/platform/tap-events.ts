/**
 * NAME     tap-events: code shared by the input taps of both systems
 * PURPOSE  A listener's error never ends a tap, and both systems use the same timeout for the
 *          run-stop watch.
 * SCOPE    tapEmitter, WATCH_ACK_MS
 */
import { createLog } from "#main/shared/log.ts";
import type { TapEvent, TapRequest } from "./types.ts";

const log = createLog("input-tap");

/** A run-stop watch that is not acknowledged within this time counts as off. */
export const WATCH_ACK_MS = 600;

export function tapEmitter(onEvent: TapRequest["onEvent"]): (event: TapEvent) => void {
  return (event) => {
    try {
      onEvent(event);
    } catch (error) {
      log.error("an event was not taken:", error);
    }
  };
}
