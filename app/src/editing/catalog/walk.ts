/**
 * NAME     walk: lists a folder and those inside it, in order and within bounds
 * NOTES    Follows no links. A folder that can't be listed is skipped.
 */
import type { Dirent } from "node:fs";
import { readdir } from "node:fs/promises";
import { join } from "node:path";

export interface WalkEntry {
  path: string;
  dir: boolean;
  /** 0 directly in the root. */
  depth: number;
}
export interface WalkOptions {
  maxDepth?: number;
  /** Entries looked at. */
  max?: number;
  /** Matches the files' names. Null lists no files. */
  match?: RegExp | null;
  /** Lists the folders too, or those with such a name. */
  dirs?: boolean | RegExp;
  /** Returns true for a folder that is not to be entered. */
  prune?: (path: string, name: string) => boolean;
}

const MAX_DEPTH = 12;
const MAX_WALK = 100_000;

export async function walk(
  root: string,
  { maxDepth = MAX_DEPTH, max = MAX_WALK, match, dirs = false, prune }: WalkOptions = {},
): Promise<{ entries: WalkEntry[]; truncated: boolean }> {
  const entries: WalkEntry[] = [];
  let visited = 0;
  /** Returns false once the limit is reached. */
  const enter = async (folder: string, depth: number): Promise<boolean> => {
    if (depth > maxDepth) return true;
    for (const entry of await listed(folder)) {
      visited += 1;
      if (visited > max) return false;
      const { name } = entry;
      if (name === ".DS_Store" || name.startsWith("._")) continue;
      const path = join(folder, name);
      if (entry.isDirectory()) {
        if (typeof dirs === "boolean" ? dirs : dirs.test(name))
          entries.push({ path, dir: true, depth });
        if (!prune?.(path, name) && !(await enter(path, depth + 1))) return false;
      } else if (entry.isFile() && match !== null && match?.test(name) !== false) {
        entries.push({ path, dir: false, depth });
      }
    }
    return true;
  };
  const isWhole = await enter(root, 0);
  return { entries, truncated: !isWhole };
}

async function listed(folder: string): Promise<Dirent[]> {
  const found = await readdir(folder, { withFileTypes: true }).catch(() => []);
  return found.sort((a, b) => (a.name < b.name ? -1 : 1));
}
