// Records the hash of every packaged native helper and addon; the app runs no others. The lists are stored with the main
// process's files, inside the integrity-checked archive.
import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";

const HELPERS = "native";
const WINDOWS_HELPERS = "native/bin/win32-x64";

export function pinHelpers(built) {
  const windows = filesIn(join(built, WINDOWS_HELPERS));
  const mac = filesIn(join(built, HELPERS)).filter((file) => !windows.includes(file));
  writeFileSync(join(built, "src/.native-hashes.win32.json"), list(windows));
  writeFileSync(join(built, "src/.native-hashes.json"), list(mac));
}

export function windowsHelpers(built) {
  return filesIn(join(built, WINDOWS_HELPERS)).map((file) => basename(file));
}

function filesIn(folder) {
  if (!existsSync(folder)) return [];
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name));
}

function list(files) {
  const pins = files.map((file) => [
    basename(file),
    createHash("sha256").update(readFileSync(file)).digest("hex"),
  ]);
  return JSON.stringify(Object.fromEntries(pins), null, 2);
}
