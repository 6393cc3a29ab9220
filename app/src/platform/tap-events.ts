/**
 * NAME     tap-events: what the input taps of both systems do alike
 * PURPOSE  a listener's own fault never ends a tap, and the run-stop watch is waited for equally long
 * SCOPE    tapTeller, WATCH_ACK_MS
 */
import type { TapEvent, TapRequest } from "./types.ts";

/** An unanswered run-stop watch is off. */
export const WATCH_ACK_MS = 600;

export function tapTeller(onEvent: TapRequest["onEvent"]): (event: TapEvent) => void {
  return (event) => {
    try {
      onEvent(event);
    } catch (error) {
      console.error("[input-tap] an event was not taken:", error);
    }
  };
}
