/**
 * NAME     computer-audit: a daily log of what the agent did in the user's apps
 * PURPOSE  The user can find out afterwards what was done where, in a folder that only they can read.
 * SCOPE    createComputerAudit. Every run writes to it. The agent's wire prunes it at start.
 * NOTES    A log that cannot be written never affects the run.
 */
import { appendFileSync, chmodSync, mkdirSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { namesIn } from "#main/shared/files.ts";
import { createLog } from "#main/shared/log.ts";
import { sanitizeRecord } from "./audit-record.ts";

export { sanitizeRecord } from "./audit-record.ts";

const log = createLog("agent-audit");

export const RETAIN_DAYS = 30;
/** A runaway run cannot fill the disk. */
export const DAY_MAX_BYTES = 5 * 1024 * 1024;
const DAY_MS = 86_400_000;
const FILE_RE = /^computer-(\d{4}-\d{2}-\d{2})\.jsonl$/;

/** Whatever a caller passes, only the listed fields reach the file. */
export type AuditRecord = Readonly<Record<string, unknown>> & {
  type: "start" | "model" | "action" | "end";
};

export interface ComputerAudit {
  /** Returns false if the record could not be written. Never throws. */
  write: (record: AuditRecord) => boolean;
  /** Removes old files, and returns how many. Never throws. */
  prune: () => number;
  readonly dir: string;
}

export function createComputerAudit({
  dir,
  clock,
}: {
  dir: string;
  clock: Pick<Clock, "now">;
}): ComputerAudit {
  function append(record: AuditRecord): boolean {
    mkdirSync(dir, { recursive: true, mode: 0o700 });
    attempt(() => chmodSync(dir, 0o700)); // an existing folder keeps its old mode otherwise
    const at = new Date(clock.now()).toISOString();
    const file = join(dir, `computer-${at.slice(0, 10)}.jsonl`);
    const line = `${JSON.stringify(sanitizeRecord({ ...record, at }))}\n`;
    const size = statSync(file, { throwIfNoEntry: false })?.size ?? 0;
    if (size + Buffer.byteLength(line) > DAY_MAX_BYTES) return false;
    appendFileSync(file, line, { mode: 0o600 });
    attempt(() => chmodSync(file, 0o600));
    return true;
  }

  return {
    dir,
    write(record) {
      try {
        return append(record);
      } catch (error) {
        log.warn("a record was not written:", error);
        return false;
      }
    },
    prune() {
      const oldest = clock.now() - RETAIN_DAYS * DAY_MS;
      return namesIn(dir).filter((name) => {
        const day = FILE_RE.exec(name)?.[1];
        return day !== undefined && Date.parse(day) < oldest && remove(join(dir, name));
      }).length;
    },
  };
}

function remove(path: string): boolean {
  try {
    rmSync(path);
    return true;
  } catch (error) {
    log.warn("an old file was not removed:", error);
    return false;
  }
}
