/**
 * NAME     panic-log: lines that must survive, whatever becomes of the window
 * PURPOSE  tells afterwards why a launch had no key or no window
 * SCOPE    createPanicLog; `panic.log` in the user data folder
 * NOTES    never a word of the user's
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
      // the folder may not be there yet
    }
  };
}
