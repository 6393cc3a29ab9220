/**
 * NAME     write: writes the files of a simulated install
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { plistText } from "../final-cut-app.ts";

export function writeFiles(
  folder: string,
  files: Readonly<Record<string, string | Uint8Array>>,
): void {
  // Paths are relative to the folder and may go several levels down. A file that exists is
  // overwritten, and others in the folder stay.
  for (const [path, content] of Object.entries(files)) {
    const file = join(folder, path);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, content);
  }
}

export interface BundleInfo {
  id: string;
  name: string;
  version: string;
  build?: string;
  [more: string]: unknown;
}

/** A bundle's Info.plist. */
export function infoPlist({ id, name, version, build = version, ...more }: BundleInfo): string {
  // A build that isn't given equals the version. Extra keys come last, so one such as CFBundleName
  // replaces the value set above it.
  return plistText({
    CFBundleIdentifier: id,
    CFBundleName: name,
    CFBundleShortVersionString: version,
    CFBundleVersion: build,
    ...more,
  });
}
