/**
 * NAME     sweeps: removes what earlier launches left of video jobs
 * SCOPE    Both run at launch, and never fail.
 */
import { rmSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "#main/shared/errors.ts";
import { namesIn } from "#main/shared/files.ts";
import { changedAt, RECORD_MAX_AGE_MS } from "./file-store.ts";

/** The files of one decode. */
const LISTEN_TEMP = /^ot-listen-[0-9a-f]+\.(?:m4a|wav)$/;
/** A younger one may belong to another copy of the app that is listening now. */
const LISTEN_MAX_AGE_MS = 60 * 60_000;
const CACHES = ["editing/story", "editing/songs", "editing/runs"];

/** Removes decoded sound, which a quit leaves in the temporary folder. Returns the paths. */
export function sweepListenTemp(tmpDir: string, now: number): string[] {
  return removeAll(
    namesIn(tmpDir)
      .filter((name) => LISTEN_TEMP.test(name))
      .map((name) => join(tmpDir, name))
      .filter((path) => now - (changedAt(path) ?? now) > LISTEN_MAX_AGE_MS),
  );
}

/** Removes what was not touched for 30 days. A write into a folder moves the time of its files only. */
export function pruneEditingCaches({ userData, now }: { userData: string; now: number }): string[] {
  if (!userData) return [];
  const entries = CACHES.flatMap((cache) => {
    const dir = join(userData, cache);
    return namesIn(dir).map((name) => join(dir, name));
  });
  return removeAll(
    entries.filter((entry) => {
      const times = [entry, ...namesIn(entry).map((name) => join(entry, name))].map(changedAt);
      return times.every((time) => time !== null && now - time > RECORD_MAX_AGE_MS);
    }),
  );
}

function removeAll(paths: readonly string[]): string[] {
  return paths.filter(
    (path) => attempt(() => rmSync(path, { recursive: true, force: true })) === undefined,
  );
}
