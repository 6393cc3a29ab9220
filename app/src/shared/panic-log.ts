/**
 * NAME     panic-log: appends diagnostic lines to a file
 * PURPOSE  Explains afterwards why a launch had no key or no window.
 * SCOPE    Exports createPanicLog, which writes `panic.log` in the user data folder.
 * NOTES    Never write the user's words here.
 */
import { appendFileSync } from "node:fs";
import { join } from "node:path";
import type { Clock } from "./clock.ts";

export type PanicLog = (line: string) => void;

export function createPanicLog(folder: string, clock: Pick<Clock, "now">): PanicLog {
  return (line) => {
    try {
      appendFileSync(
        join(folder, "panic.log"),
        `[${new Date(clock.now()).toISOString()}] ${line}\n`,
      );
    } catch {
      // the folder may not exist yet
    }
  };
}
