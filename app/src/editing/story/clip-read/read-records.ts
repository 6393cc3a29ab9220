/**
 * NAME     read-records: keeps what was measured of each clip of a story
 * PURPOSE  A read that was stopped, killed or slept through carries on at the next clip.
 * SCOPE    One record a file, in the story's folder. It is valid until the file changes.
 */
import type { BigIntStats } from "node:fs";
import { readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { writeFileAtomic } from "#main/shared/files.ts";
import { parseRecord, sha256, type UnknownRecord } from "#main/shared/values.ts";
import type { ClipAnalysis } from "./analyse-clip.ts";
import type { ReaderClip } from "./messages.ts";
import { statMs } from "../clip-cache.ts";

export interface StoryReadRecord extends Omit<ClipAnalysis, "ok"> {
  v: 1;
  key: string;
  id: string;
  /** Seconds that the read took. */
  read_s: number;
  /** How many times faster than the clip plays. */
  x_rt: number | null;
}

export const CACHE_VERSION = 1;

export type ClipStatus = Pick<BigIntStats, "dev" | "ino" | "size" | "mtimeMs" | "mtimeNs">;

/** The key of a file's record. Another file in its place, or a changed one, gets another key. */
export function fileKey(status: ClipStatus): string {
  const { dev, ino, size } = status;
  return sha256([dev, ino, size, Math.round(statMs(status))].join(":")).slice(0, 24);
}

export function cachePath(storyDir: string, key: string): string {
  return join(storyDir, "clips", `${key}.json`);
}

/** Returns null when the clip has to be read. */
export async function loadCached(
  storyDir: string,
  clip: Pick<ReaderClip, "id" | "file">,
): Promise<StoryReadRecord | null> {
  try {
    const key = fileKey(await stat(clip.file, { bigint: true }));
    const record = parseRecord(await readFile(cachePath(storyDir, key), "utf8"));
    return isCurrent(record, key) ? withId(record, clip.id) : null;
  } catch {
    return null;
  }
}

/** The record is this version's own, under the key of an unchanged file. */
function isCurrent(record: unknown, key: string): record is StoryReadRecord {
  const { v, key: own } = Object(record) as UnknownRecord;
  return v === CACHE_VERSION && own === key;
}

/** A clip's id is its place in the pile, which moves when clips are added or removed. */
function withId(record: StoryReadRecord, id: string): StoryReadRecord {
  if (record.id === id) return record;
  const { bytes: _, ...summary } = { ...record.summary, clip: id };
  return {
    ...record,
    id,
    summary: { ...summary, bytes: Buffer.byteLength(JSON.stringify(summary)) },
  };
}

export async function saveRecord(
  storyDir: string,
  {
    key,
    clip,
    analysis,
    read_s,
  }: {
    key: string;
    clip: ReaderClip;
    analysis: ClipAnalysis;
    read_s: number;
  },
): Promise<void> {
  const { source, summary, track } = analysis;
  const speed = clip.duration_s / read_s;
  const x_rt = speed > 0 && Number.isFinite(speed) ? Math.round(speed * 10) / 10 : null;
  const record: StoryReadRecord = {
    v: CACHE_VERSION,
    key,
    id: clip.id,
    source,
    summary,
    track,
    read_s,
    x_rt,
  };
  await writeFileAtomic(cachePath(storyDir, key), JSON.stringify(record));
}
