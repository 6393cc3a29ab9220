/**
 * NAME     file-append: appends lines to a file and keeps only the newest
 * PURPOSE  A full or read-only disk never makes the caller fail.
 * SCOPE    createFileAppend, used by the turn log
 * NOTES    Synchronous, so that the last line is on disk when the process ends.
 */
import { appendFileSync, chmodSync, mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "#main/shared/errors.ts";
import { writeFileAtomicSync } from "#main/shared/files.ts";

const FILE = "turns.jsonl";
const MAX_LINES = 2_000;

interface Options {
  /** A function is called for every line, so that the folder can change. */
  dir: string | (() => string | null);
  maxLines?: number;
}

/** Returns whether the line was written. */
export type AppendLine = (line: string) => boolean;

export function createFileAppend({ dir, maxLines = MAX_LINES }: Options): AppendLine {
  const most = Number.isInteger(maxLines) && maxLines > 0 ? maxLines : MAX_LINES;
  let count: number | null = null;

  return function append(line) {
    try {
      const folder = typeof dir === "function" ? dir() : dir;
      if (!folder || !line || /[\r\n]/.test(line)) return false;
      mkdirSync(folder, { recursive: true, mode: 0o700 });
      const file = join(folder, FILE);
      count ??= linesOf(file).length;
      appendFileSync(file, `${line}\n`, { mode: 0o600 });
      attempt(() => chmodSync(file, 0o600)); // an existing file keeps its old mode otherwise
      count += 1;
      if (count > most) count = cutToNewest(file, most);
      return true;
    } catch {
      return false;
    }
  };
}

function linesOf(file: string): string[] {
  return (attempt(() => readFileSync(file, "utf8")) ?? "").split("\n").filter(Boolean);
}

function cutToNewest(file: string, most: number): number {
  const kept = linesOf(file).slice(-most);
  writeFileAtomicSync(file, `${kept.join("\n")}\n`);
  return kept.length;
}
