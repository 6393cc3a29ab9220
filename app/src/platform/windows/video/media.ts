/**
 * NAME     media: the recordings that one export or decode job may read
 * PURPOSE  The page decodes untrusted files, so it refers to them by the job's ids, never by path.
 * SCOPE    openMedia for engine-process.ts; MAX_READ
 */
import { closeSync, openSync, readSync, statSync } from "node:fs";
import { attempt } from "#main/shared/errors.ts";
import { isCount } from "#main/shared/values.ts";

/** The largest single read. */
export const MAX_READ = 64 * 1024 * 1024;

export interface Media {
  stat(id: unknown): { exists: false } | { exists: true; isFile: boolean; size: number };
  /** Fewer bytes at the file's end. */
  read(id: unknown, offset: unknown, length: unknown): Uint8Array;
  close(): void;
}

export function openMedia(files: ReadonlyMap<unknown, string>): Media {
  const held = new Map<string, number>();

  function handleOf(path: string): number {
    const handle = held.get(path) ?? openSync(path, "r");
    held.set(path, handle);
    return handle;
  }

  return {
    stat(id) {
      const path = files.get(id);
      const status = path === undefined ? undefined : attempt(() => statSync(path));
      return status
        ? { exists: true, isFile: status.isFile(), size: status.size }
        : { exists: false };
    },
    read(id, offset, length) {
      const path = files.get(id);
      if (path === undefined) throw new Error("not a media of this spec");
      if (!isCount(offset) || !isCount(length) || length > MAX_READ)
        throw new Error("a read out of range");
      try {
        return readAt(handleOf(path), offset, length);
      } catch (error) {
        // After a sleep, a disk is there again, but not for this handle. The next read opens the file anew.
        const stale = held.get(path);
        held.delete(path);
        if (stale !== undefined) attempt(() => closeSync(stale));
        throw error;
      }
    },
    close() {
      for (const handle of held.values()) attempt(() => closeSync(handle));
      held.clear();
    },
  };
}

function readAt(handle: number, offset: number, length: number): Uint8Array {
  const bytes = new Uint8Array(length);
  let filled = 0;
  while (filled < length) {
    const got = readSync(handle, bytes, filled, length - filled, offset + filled);
    if (got === 0) return bytes.slice(0, filled);
    filled += got;
  }
  return bytes;
}
