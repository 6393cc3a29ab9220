/**
 * NAME     allowed-roots: decides which folders the user may grant as a whole
 * PURPOSE  A knowledge or persona folder must be inside the home folder and must not contain credentials or other
 *          apps' data.
 * SCOPE    underAllowedRoot for the folder itself; isDeniedDir for each folder found while walking it.
 * NOTES    The account's own persona folder is under a denied path, so never test a stored `personaDir`.
 */
import { realpathSync } from "node:fs";
import { homedir } from "node:os";
import { isAbsolute, join, sep } from "node:path";

/** Relative to the home folder, case-insensitive: credential stores and the per-app data of macOS and Windows. */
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

/** Resolves links first. A path that cannot be resolved is denied. */
export function underAllowedRoot(path: string, homeFolder = homedir()): boolean {
  // Even resolving a share's path would authenticate the user to its host.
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
