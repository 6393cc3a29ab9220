/**
 * NAME     missing-addon: logs that a native addon did not load
 * PURPOSE  A development run often has no addons, and `npm start` has said so. Any other failure is a fault.
 * SCOPE    warnOfAddon
 */
import { isRealPackaged } from "#main/shared/build-policy.ts";
import type { Log } from "#main/shared/log.ts";

export function warnOfAddon(log: Log, error: string | null): void {
  const isExpected = error?.startsWith("not found") === true && !isRealPackaged();
  log[isExpected ? "debug" : "warn"]("native addon not available:", error);
}
