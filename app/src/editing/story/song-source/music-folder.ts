/**
 * NAME     music-folder: lists the songs in the user's music folder
 * SCOPE    Only lists folders, and follows no links
 */
import type { Dirent } from "node:fs";
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { PROTECTED_EXT, SONG_EXT } from "../../analysis/song/index.ts";
import { isFullPath } from "../given-path.ts";

export interface SkippedSong {
  file: string;
  /** "unreadable", "link", "protected", "not-audio", or why a song was refused. */
  reason: string;
}

export interface MusicFolder {
  files: string[];
  skipped: SkippedSong[];
}

/** Songs and skipped files together. */
export const MAX_SCAN_FILES = 400;
/** The folder itself, and the folders in it. */
const MAX_SCAN_DEPTH = 2;

export async function scanMusicFolder(folder: string): Promise<MusicFolder> {
  if (!isFullPath(folder)) throw new RangeError("music folder: not an absolute path");
  const found: MusicFolder = { files: [], skipped: [] };
  await scan(folder, 1, found);
  return found;
}

async function scan(folder: string, depth: number, found: MusicFolder): Promise<void> {
  const { files, skipped } = found;
  const skip = (file: string, reason: string) => void skipped.push({ file, reason });
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => null);
  if (!entries) return skip(folder, "unreadable");
  for (const entry of entries.toSorted(byName)) {
    if (files.length + skipped.length >= MAX_SCAN_FILES) return;
    const file = join(folder, entry.name);
    if (entry.name.startsWith(".")) continue;
    if (entry.isSymbolicLink()) skip(file, "link");
    else if (entry.isDirectory()) {
      if (depth < MAX_SCAN_DEPTH) await scan(file, depth + 1, found);
    } else if (!entry.isFile()) continue;
    else if (PROTECTED_EXT.test(file)) skip(file, "protected");
    else if (SONG_EXT.test(file)) files.push(file);
    else skip(file, "not-audio");
  }
}

function byName({ name: a }: Dirent, { name: b }: Dirent): number {
  return a < b ? -1 : 1;
}
