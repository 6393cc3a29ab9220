/**
 * NAME     log: tagged, redacted console lines for the main process
 * PURPOSE  Every line names its component, none carries a credential, and a normal run stays quiet.
 * SCOPE    Exports createLog and logDebugLine. Pages use `#page/lib/common/log.ts`, which formats the lines of both.
 * NOTES    Debug lines need `OTTERVALE_DEBUG=1`, and are never written in a packaged build.
 */
import { createLog as createPageLog, type Log } from "#page/lib/common/log.ts";
import { redactLogLine } from "#page/lib/common/redact-text.ts";
import { isRealPackaged } from "./build-policy.ts";

export type { Log };

export function createLog(tag: string): Log {
  const log = createPageLog(tag);
  return {
    ...log,
    debug(...parts) {
      if (isDebugOn()) log.info(...parts);
    },
  };
}

/** Writes a debug line that already starts with its tag. For modules that are handed a `log` function. */
export function logDebugLine(line: string): void {
  if (isDebugOn()) console.log(redactLogLine(line));
}

function isDebugOn(): boolean {
  return process.env["OTTERVALE_DEBUG"] === "1" && !isRealPackaged();
}
