/**
 * NAME     watch: waits for an export to appear in a folder, whole
 */
import type { Dirent, Stats } from "node:fs";
import { lstat, readdir } from "node:fs/promises";
import { join } from "node:path";
import { startAwakeTime } from "#main/editing/operator/awake-time.ts";
import { MTIME_SLACK_MS } from "#main/editing/postconditions.ts";
import { sleep } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { FoundExport } from "./find-exports.ts";

/** An export whose size has held this long is whole. */
export const STABLE_MS = 1500;
export const POLL_MS = 1000;
export const WAIT_MS = {
  /** After the steps went well. */
  keyboard: 30_000,
  /** After they did not: the file may be there all the same. */
  check: 5000,
  /** For the user to export by hand. */
  walkthrough: 10 * 60_000,
} as const;

export interface Seen {
  file: string;
  mtimeMs: number;
  sizes: number[];
}
export interface WatchRequest {
  dir: string;
  find: (entries: readonly Dirent[]) => FoundExport[];
  /** Older files don't count. */
  since: number;
  /** 0 for one look. */
  waitMs: number;
  signal: AbortSignal;
}

export async function watch(
  clock: Clock,
  { dir, find, since, waitMs, signal }: WatchRequest,
): Promise<Seen | "timeout" | "stopped"> {
  const limit = startAwakeTime(clock, waitMs);
  for (;;) {
    if (signal.aborted) return "stopped";
    const found = await newest(dir, find, since);
    if (found && found.stats.size > 0) {
      await sleep(clock, STABLE_MS, signal).catch(() => undefined);
      if (signal.aborted) return "stopped";
      const again = await statOf(found.file);
      if (again && again.size === found.stats.size)
        return { file: found.file, mtimeMs: again.mtimeMs, sizes: [found.stats.size, again.size] };
    }
    if (limit.isOver()) return "timeout";
    await sleep(clock, POLL_MS, signal).catch(() => undefined);
  }
}

async function newest(
  dir: string,
  find: WatchRequest["find"],
  since: number,
): Promise<{ file: string; stats: Stats } | null> {
  const entries = await readdir(dir, { withFileTypes: true }).catch(() => []);
  let latest: { file: string; stats: Stats } | null = null;
  for (const { rel } of find(entries)) {
    const file = join(dir, rel);
    const stats = await statOf(file);
    if (!stats || stats.mtimeMs < since - MTIME_SLACK_MS) continue;
    if (!latest || stats.mtimeMs > latest.stats.mtimeMs) latest = { file, stats };
  }
  return latest;
}

/** Null for anything but a file of its own. */
async function statOf(file: string): Promise<Stats | null> {
  const stats = await lstat(file).catch(() => null);
  return stats?.isFile() ? stats : null;
}
