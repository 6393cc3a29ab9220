/**
 * NAME     tap-events: what the input taps of both systems do alike
 * PURPOSE  a listener's own fault never ends a tap, and the run-stop watch is waited for equally long
 * SCOPE    tapTeller, WATCH_ACK_MS
 */
import { createLog } from "#main/shared/log.ts";
import type { TapEvent, TapRequest } from "./types.ts";

const log = createLog("input-tap");

/** An unanswered run-stop watch is off. */
export const WATCH_ACK_MS = 600;

export function tapTeller(onEvent: TapRequest["onEvent"]): (event: TapEvent) => void {
  return (event) => {
    try {
      onEvent(event);
    } catch (error) {
      log.error("an event was not taken:", error);
    }
  };
}
