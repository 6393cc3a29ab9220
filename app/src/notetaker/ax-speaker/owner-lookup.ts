/**
 * NAME     owner-lookup: asks the system which app a process belongs to
 * PURPOSE  The speakers are read every second, and the list of processes is slow.
 * SCOPE    createOwnerLookup and readProcesses, for the Notetaker's wiring
 */
import { platform } from "#main/platform/index.ts";
import type { Clock } from "#main/shared/clock.ts";
import { owningAppPid, parseProcessTable, type ProcessRow } from "./process-table.ts";

const KEEP_MS = 60_000;
const KEEP_MAX = 32;

/** Resolves an empty list if the processes cannot be read. */
export async function readProcesses(): Promise<ProcessRow[]> {
  const table = await platform().apps.processTable();
  return table.ok ? parseProcessTable(table.text) : [];
}

export function createOwnerLookup(
  clock: Pick<Clock, "monotonic">,
): (pid: number) => Promise<number> {
  const known = new Map<number, { owner: number; at: number }>();
  return async (pid) => {
    const kept = known.get(pid);
    if (kept && clock.monotonic() - kept.at < KEEP_MS) return kept.owner;
    const owner = owningAppPid(pid, await readProcesses());
    if (known.size > KEEP_MAX) known.clear();
    known.set(pid, { owner, at: clock.monotonic() });
    return owner;
  };
}
