/**
 * NAME     wait-for-project: waits until an imported project shows up in Final Cut, and judges it
 * NOTES    A wrong frame duration fails at the first read. A wrong length may still be growing.
 */
import type { ToolDeps } from "#main/jobs/editor-app.ts";
import { sleep } from "#main/shared/async.ts";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import type { Expectation } from "../media-time.ts";
import type { InventoryFailure } from "./parse-inventory.ts";
import { CALL_MS, readInventory } from "./read-inventory.ts";
import {
  findProject,
  type ProjectDoubt,
  type ProjectMismatch,
  type ProjectPlace,
  type ProjectVerdict,
  verifyProject,
} from "./verify-project.ts";

export interface Wait {
  /** 0 makes exactly one read. */
  timeoutMs?: number | undefined;
  intervalMs?: number | undefined;
}
interface Waited {
  /** Reads made. */
  polls: number;
  waitedMs: number;
}
export type FoundProject = ProjectVerdict &
  Waited & { by: "inventory"; libraryName: string; libraryPath: string | null };
export type MissingProject = Waited & {
  status: "unverified";
  by: null;
  why: InventoryFailure;
  /** Of a read whose failure can't pass. */
  line?: string | null;
  /** The last read's outcome, when the time ran out. */
  last?: LastRead;
};
type LastRead = InventoryFailure | ProjectDoubt | ProjectMismatch | "not-seen";

export const WAIT_MS = 60_000;
export const POLL_MS = 2000;
const MIN_CALL_MS = 5000;

const READ_AGAIN: ReadonlySet<string | null> = new Set([
  "frame-duration-unread",
  "duration-unread",
  "sequence-empty",
  "duration-mismatch",
]);
/** "not-running" is not among them: after an open, Final Cut may still be starting. */
const FINAL: ReadonlySet<InventoryFailure> = new Set([
  "automation-denied",
  "no-osascript",
  "not-installed",
  "bad-target",
  "unavailable",
]);

export async function waitForProject(
  target: ProjectPlace & Wait & { bundleId: string; expect: Expectation },
  { clock = systemClock, ...tools }: ToolDeps & { clock?: Clock },
): Promise<FoundProject | MissingProject> {
  const { timeoutMs = WAIT_MS, intervalMs = POLL_MS } = target;
  const start = clock.monotonic();
  let found: FoundProject | null = null;
  let last: LastRead = "not-seen";
  for (let polls = 1; ; polls += 1) {
    const left = timeoutMs - (clock.monotonic() - start);
    const callMs = Math.min(CALL_MS, Math.max(MIN_CALL_MS, left));
    const inventory = await readInventory(target, { ...tools, timeoutMs: callMs });
    const waitedMs = clock.monotonic() - start;
    if (inventory.ok) {
      const seen = findProject(inventory, target, target.expect);
      if (seen) {
        found = {
          ...verifyProject(seen.project, target.expect),
          by: "inventory",
          polls,
          waitedMs,
          libraryName: seen.library.name,
          libraryPath: seen.library.path || null,
        };
        if (!READ_AGAIN.has(found.why)) return found;
      }
      last = (seen && found?.why) || "not-seen";
    } else {
      const { why, line = null } = inventory;
      if (FINAL.has(why)) return { status: "unverified", why, by: null, polls, waitedMs, line };
      last = why;
    }
    if (waitedMs >= timeoutMs) {
      if (found) return { ...found, polls, waitedMs };
      return { status: "unverified", why: "timeout", by: null, polls, waitedMs, last };
    }
    await sleep(clock, Math.min(intervalMs, timeoutMs - waitedMs));
  }
}
