/**
 * NAME     project-root: finds the project's folder
 * PURPOSE  Development programs find its files whether they run from source or from dist/.
 * SCOPE    Exports projectRoot.
 */
import { existsSync } from "node:fs";
import { dirname, join } from "node:path";

let found: string | null = null;

export function projectRoot(): string {
  let folder = import.meta.dirname;
  while (!found) {
    if (existsSync(join(folder, "package-lock.json"))) found = folder;
    else if (folder === dirname(folder)) throw new Error("These files stand outside the project.");
    folder = dirname(folder);
  }
  return found;
}
