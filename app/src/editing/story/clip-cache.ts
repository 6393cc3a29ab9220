/**
 * NAME     clip-cache: keeps what was read of each clip of a story
 * PURPOSE  An unchanged clip is never probed twice, so that a stopped pass carries on at the next one.
 * SCOPE    One JSON record a file, in the story's own folder. Reading never fails, writing does.
 */
import type { BigIntStats, Stats } from "node:fs";
import { lstat, readFile } from "node:fs/promises";
import { isAbsolute, join, resolve } from "node:path";
import { writeFileAtomic } from "#main/shared/files.ts";
import { isNumber, parseRecord, sha256, type UnknownRecord } from "#main/shared/values.ts";

export type FileStatus = Pick<Stats, "dev" | "ino" | "size" | "mtimeMs"> | BigIntStatus;
type BigIntStatus = Pick<BigIntStats, "dev" | "ino" | "size" | "mtimeMs" | "mtimeNs">;

export interface ClipCache {
  dir: string;
  /** Returns null when there is no record that still describes the file. */
  get(key: string, status: FileStatus): Promise<UnknownRecord | null>;
  put(key: string, status: FileStatus, data: UnknownRecord): Promise<void>;
}

export const CACHE_VERSION = 1;
const MAX_RECORD_BYTES = 256 * 1024;
const STORY_ID = /^[A-Za-z0-9][A-Za-z0-9-]{0,63}$/;
const KEY = /^[0-9a-f]{32}$/;
const NS_PER_S = 1_000_000_000n;

export function createClipCache({
  userData,
  storyId,
}: {
  userData: string;
  storyId: string;
}): ClipCache {
  const dir = cacheDir(userData, storyId);
  return {
    dir,
    async get(key, status) {
      const record = KEY.test(key) ? await readRecord(join(dir, `${key}.json`)) : null;
      const current = { v: CACHE_VERSION, key, ...identity(status) };
      const isCurrent = Object.entries(current).every(([name, value]) => record?.[name] === value);
      return isCurrent ? record : null;
    },
    async put(key, status, data) {
      if (!KEY.test(key)) throw new RangeError("not a cache key");
      const record = { ...data, v: CACHE_VERSION, key, ...identity(status) };
      const text = JSON.stringify(record);
      if (Buffer.byteLength(text) > MAX_RECORD_BYTES)
        throw new RangeError("a clip record is too large to cache");
      await writeFileAtomic(join(dir, `${key}.json`), text);
    },
  };
}

export function cacheDir(userData: string, storyId: string): string {
  if (!isAbsolute(userData)) throw new RangeError("the cache needs userData as a full path");
  if (!STORY_ID.test(storyId)) throw new RangeError("the story id is not a plain name");
  return join(resolve(userData), "editing", "story", storyId, "clips");
}

async function readRecord(path: string): Promise<UnknownRecord | null> {
  try {
    const status = await lstat(path);
    if (!status.isFile() || status.size > MAX_RECORD_BYTES) return null;
    return parseRecord(await readFile(path, "utf8"));
  } catch {
    return null; // the clip is probed again
  }
}

/** Device and inode are text, because they can exceed what a number holds. */
function identity(status: FileStatus): UnknownRecord {
  const { dev, ino, size } = status;
  return { dev: String(dev), ino: String(ino), size: Number(size), mtimeMs: statMs(status) };
}

/** The key of a file's record. Another file in its place, or a changed one, gets another key. */
export function fileKey(status: FileStatus): string {
  const parts = [status.dev, status.ino, status.size, statMs(status)];
  if (!parts.every((part) => typeof part === "bigint" || isNumber(part)))
    throw new TypeError("fileKey: device, inode, size and mtime are required");
  return sha256(parts.join(":")).slice(0, 32);
}

/** The modification time in milliseconds. It is the same number from both kinds of status. */
export function statMs(status: FileStatus): number {
  if (!("mtimeNs" in status)) return status.mtimeMs;
  const { mtimeNs } = status;
  return Number(mtimeNs / NS_PER_S) * 1000 + Number(mtimeNs % NS_PER_S) / 1e6;
}
