/**
 * NAME     install: makes the coding tool's stand-in a program
 * PURPOSE  the app starts a file by its path, as it starts the real tool
 * SCOPE    installCodingTool
 */
import { chmodSync, mkdirSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";

/** `program`: the built run.js. Answers the path, for the setting `claudeCliPath`. */
export function installCodingTool(path: string, program: string): string {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, `#!/bin/sh\nexec '${process.execPath}' '${program}' "$@"\n`);
  chmodSync(path, 0o755);
  return path;
}
