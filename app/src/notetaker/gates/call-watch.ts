/**
 * NAME     call-watch: the limits that a call puts on a recording
 * PURPOSE  No recording runs longer than a long meeting.
 * SCOPE    overMaxLength, for the watchdog
 */
import { isNumber } from "#main/shared/values.ts";

export const MAX_RECORDING_MS = 7_200_000;

export function overMaxLength(startedAt: number, now: number): boolean {
  if (!isNumber(startedAt) || !isNumber(now) || startedAt <= 0) return false;
  return now - startedAt >= MAX_RECORDING_MS;
}
