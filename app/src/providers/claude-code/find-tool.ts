/**
 * NAME     find-tool: locates the coding tool's executable
 * PURPOSE  An app started from the desktop has a shorter PATH than the terminal where the tool was
 *          installed.
 * SCOPE    resolveCliPath
 */
import { accessSync, constants } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { attempt } from "#main/shared/errors.ts";

const CLI_CANDIDATE_DIRS = [
  join(homedir(), ".local", "bin"),
  join(homedir(), ".claude", "local"),
  "/opt/homebrew/bin",
  "/usr/local/bin",
  join(homedir(), ".npm-global", "bin"),
  join(homedir(), ".volta", "bin"),
  join(homedir(), ".bun", "bin"),
];

/** The user's setting is used as is: a wrong path must not fall back to another copy. */
export function resolveCliPath(
  own: string | undefined,
  folders: readonly string[] = CLI_CANDIDATE_DIRS,
): string {
  if (own) return own;
  const names = folders.flatMap((folder) => ["claude.exe", "claude"].map((it) => join(folder, it)));
  const mayRun = (path: string): boolean =>
    attempt(() => accessSync(path, constants.X_OK) ?? true) === true;
  return names.find(mayRun) ?? "claude";
}
