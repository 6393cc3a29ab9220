/**
 * NAME     allowed-roots: which folders the user may hand over as a whole
 * PURPOSE  a knowledge or persona folder lies in the home folder and never holds keys, tokens or other apps' data
 * SCOPE    underAllowedRoot for the folder itself; isDeniedDir for every folder that a walk meets below it
 * NOTES    the account's own persona folder lies under a denied place: never test a stored `personaDir`
 */
import { realpathSync } from "node:fs";
import { homedir } from "node:os";
import { isAbsolute, join, sep } from "node:path";

/** Under the home folder, in any case: credential stores, and the per-app data of macOS and Windows. */
export const DENIED_SUBPATHS = [
  ".ssh",
  ".aws",
  ".gnupg",
  ".config",
  ".kube",
  ".docker",
  ".netrc",
  ".npmrc",
  ".git-credentials",
  "Library",
  "AppData",
] as const;

export const DENIED_DIR_NAMES: ReadonlySet<string> = new Set(
  DENIED_SUBPATHS.map((path) => path.toLowerCase()),
);

const SHARE = /^[\\/]{2}/;

/** Judged where its links lead. A path that cannot be resolved is denied. */
export function underAllowedRoot(path: string, homeFolder = homedir()): boolean {
  // Merely resolving a share's path signs the user in at its host.
  if (!isAbsolute(path) || (SHARE.test(path) && !SHARE.test(homeFolder))) return false;
  try {
    const target = realpathSync.native(path).toLowerCase();
    const home = realpathSync.native(homeFolder).toLowerCase();
    if (!isWithin(target, home)) return false;
    return ![...DENIED_DIR_NAMES].some((denied) => isWithin(target, join(home, denied)));
  } catch {
    return false;
  }
}

export function isDeniedDir(name: string): boolean {
  return DENIED_DIR_NAMES.has(name.toLowerCase());
}

function isWithin(path: string, folder: string): boolean {
  return path === folder || path.startsWith(folder.endsWith(sep) ? folder : folder + sep);
}
