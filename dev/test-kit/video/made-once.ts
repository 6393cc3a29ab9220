/**
 * NAME     made-once: keeps footage that many tests need
 * PURPOSE  To make a talk takes seconds, and dozens of tests begin with the same one.
 * SCOPE    Exports madeOnce.
 * NOTES    The files are in .cache/footage. Several test processes may make one at the same time.
 */
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, renameSync } from "node:fs";
import { join } from "node:path";
import { projectRoot } from "#dev/shell/project-root.ts";

/**
 * Returns a file that must not be changed. `make` writes it, unless that was done before from the same `recipe`,
 * which names all that decides what is in the file. `extension` starts with a dot.
 */
export function madeOnce(
  recipe: readonly (string | Uint8Array)[],
  extension: string,
  make: (file: string) => unknown,
): string {
  const hash = createHash("sha256");
  for (const part of recipe) hash.update(part).update("\0");
  const folder = join(projectRoot(), ".cache", "footage");
  const name = hash.digest("hex").slice(0, 32);
  const file = join(folder, `${name}${extension}`);
  if (existsSync(file)) return file;
  mkdirSync(folder, { recursive: true });
  const unfinished = join(folder, `${name}.${process.pid}${extension}`);
  make(unfinished);
  renameSync(unfinished, file);
  return file;
}
