/**
 * NAME     install: installs the coding tool's stand-in as an executable
 * PURPOSE  The app starts it by its path, as it starts the real tool.
 * SCOPE    Exports installCodingTool.
 */
import { chmodSync, mkdirSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";

/** `program` is the built run.js. Returns the path for the setting `claudeCliPath`. */
export function installCodingTool(path: string, program: string): string {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, `#!/bin/sh\nexec '${process.execPath}' '${program}' "$@"\n`);
  chmodSync(path, 0o755);
  return path;
}
