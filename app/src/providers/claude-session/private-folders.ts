/**
 * NAME     private-folders: the files that a child of the coding tool is started with
 * PURPOSE  The user's knowledge reaches the tool in a file that only the user can read, deleted
 *          after use.
 * SCOPE    createPrivateFolders: system texts, the empty folder that children work in, and the sweep after a crash
 * NOTES    A folder's name includes its owner's process id, so that two running apps never remove
 *          each other's.
 */
import {
  chmodSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { attempt } from "#main/shared/errors.ts";
import { isRunning } from "#main/shared/processes.ts";

const CLI_TMP_PREFIX = "ov-sys-";
/** The age at which a folder without a process id is removed. */
const STALE_UNNAMED_DIR_MS = 60 * 60 * 1000;

export interface SystemFile {
  file: string;
  dir: string;
}
export type PrivateFolders = ReturnType<typeof createPrivateFolders>;

export function createPrivateFolders(root: string = tmpdir()) {
  let empty: string | undefined;
  const makeFolder = (): string => mkdtempSync(join(root, `${CLI_TMP_PREFIX}${process.pid}-`));

  return {
    /** Null when it can't be written. */
    writeSystemPromptFile(text: string): SystemFile | null {
      const dir = attempt(makeFolder);
      if (!dir) return null;
      try {
        const file = join(dir, "system.txt");
        writeFileSync(file, text, { mode: 0o600, flag: "wx" });
        chmodSync(file, 0o600);
        return { file, dir };
      } catch {
        this.removeSystemPromptDir(dir);
        return null;
      }
    },
    removeSystemPromptDir(dir: string): void {
      attempt(() => rmSync(dir, { recursive: true, force: true }));
    },
    /** Returns a working folder with no project settings or instructions for the tool to find. */
    ensureCliCwd(): string {
      if (!empty || !existsSync(empty)) empty = makeFolder();
      return empty;
    },
    /** Removes folders left by app processes that no longer run. */
    sweepStaleSystemDirs(now = Date.now()): void {
      for (const name of attempt(() => readdirSync(root)) ?? []) {
        if (!name.startsWith(CLI_TMP_PREFIX)) continue;
        const path = join(root, name);
        const owner = /^(\d+)-/.exec(name.slice(CLI_TMP_PREFIX.length))?.[1];
        const isStale = owner
          ? !isRunning(Number(owner))
          : now - (attempt(() => statSync(path).mtimeMs) ?? now) > STALE_UNNAMED_DIR_MS;
        if (isStale) this.removeSystemPromptDir(path);
      }
    },
  };
}
