/**
 * NAME     plain-listing: lists folders on a system that cannot tell which are only in the cloud
 * PURPOSE  A network drive that no longer answers must not hold up the search for a folder.
 * SCOPE    listPlainly, for cloud-only/index.ts. Never enters another volume, and never follows a link.
 */
import { lstat, readdir, stat } from "node:fs/promises";
import { join } from "node:path";
import { systemClock } from "#main/shared/clock.ts";
import { withTimeout } from "#main/shared/async.ts";
import { errorCode } from "#main/shared/errors.ts";

export interface FolderListing {
  /** Folders on this computer, directly inside the given ones. */
  readonly here: readonly string[];
  /** Folders that are only in the cloud, also given ones. */
  readonly away: readonly string[];
  /** Folders that may not be listed. */
  readonly refused: readonly string[];
  /** There are more than `max`. */
  readonly cut?: true;
  readonly timedOut?: true;
  readonly failed?: true;
}

/** Carries the failure of a listing, so that null can mean "late". */
type Result<T> = { value: T } | { error: string };

export async function listPlainly(
  folders: readonly string[],
  { deadline, max }: { deadline: number; max: number },
): Promise<FolderListing> {
  const listing = { here: [] as string[], away: [], refused: [] as string[] };
  const inTime = async <T>(call: Promise<T>): Promise<Result<T> | null> => {
    const settled = call.then(
      (value) => ({ value }),
      (error: unknown) => ({ error: errorCode(error) }),
    );
    const left = deadline - Date.now();
    return left > 0 ? withTimeout(systemClock, left, settled) : null;
  };
  for (const folder of folders) {
    const [entries, own] = [
      await inTime(readdir(folder, { withFileTypes: true })),
      await inTime(stat(folder)),
    ];
    if (!entries || !own) return { ...listing, timedOut: true };
    if ("error" in entries) {
      if (["EACCES", "EPERM"].includes(entries.error)) listing.refused.push(folder);
      continue;
    }
    if ("error" in own) continue;
    for (const entry of entries.value) {
      if (!entry.isDirectory()) continue;
      const path = join(folder, entry.name);
      const status = await inTime(lstat(path));
      if (!status) return { ...listing, timedOut: true };
      if ("error" in status || status.value.dev !== own.value.dev) continue;
      if (listing.here.length >= max) return { ...listing, cut: true };
      listing.here.push(path);
    }
  }
  return listing;
}
