/**
 * NAME     stat-lines: tells whether anything in a folder was added, changed or removed
 */
import { stat } from "node:fs/promises";
import { relative } from "node:path";
import { walk, type WalkOptions } from "./walk.ts";

/** One line for each file and folder below `root`. What vanishes meanwhile is left out. */
export async function statLines(root: string, options: WalkOptions = {}): Promise<string[]> {
  const { entries, truncated } = await walk(root, { dirs: true, ...options });
  const lines: string[] = [];
  for (const { path, dir } of entries) {
    const found = await stat(path).catch(() => null);
    if (!found) continue;
    const size = dir ? "d" : found.size;
    lines.push([relative(root, path), size, Math.round(found.mtimeMs)].join("\t"));
  }
  return truncated ? [...lines, "…truncated"] : lines;
}

/** The size and time of one file, or "-" for one that can't be read. */
export async function fileStamp(file: string): Promise<string> {
  const found = await stat(file).catch(() => null);
  return found ? `${found.size}\t${Math.round(found.mtimeMs)}` : "-";
}
