/**
 * NAME     paths: where the app, its files and its native helpers are on disk
 * PURPOSE  The source tree (app/), the built tree (dist/) and the packaged archive look alike from here.
 * SCOPE    The app's folders, helper paths, the mapping from the archive to its unpacked copy, and a path's names.
 * NOTES    A program inside the archive can be neither started nor verified, so helpers use the unpacked copy.
 */
import { isAbsolute, join, resolve, sep } from "node:path";

const SOURCE_ROOT = resolve(import.meta.dirname, "..");
const APP_ROOT = resolve(SOURCE_ROOT, "..");
const ARCHIVE = "app.asar";
const UNPACKED = `${ARCHIVE}.unpacked`;
/** Matches the archive as a whole path segment with something below it, but not its unpacked copy. */
const THROUGH_ARCHIVE = /(^|[\\/])app\.asar(?=[\\/])/;
const HELPER_NAME = /^[a-z][a-z0-9-]{0,40}$/;

export interface HelperPlace {
  appRoot?: string;
  resourcesPath?: string | null;
}

/** The folder that holds `src`, `renderer`, `bridge` and `native`. */
export function appRoot(): string {
  return APP_ROOT;
}

/** A file or folder the app ships: `inApp("renderer", "overlay", "index.html")`. */
export function inApp(...parts: string[]): string {
  return join(APP_ROOT, ...parts);
}

/** The main process's own folder, with the packaged pin manifests and each domain's `module.json`. */
export function sourceRoot(): string {
  return SOURCE_ROOT;
}

/** The packaged app's resources folder, or null if the shell has none. */
export function resourcesPath(): string | null {
  return process.resourcesPath || null;
}

/** Throws for a name that is not one of our own plain helper names; callers take that as "no helper". */
export function helperPath(name: string, place: HelperPlace = {}): string {
  if (!HELPER_NAME.test(name)) {
    throw new TypeError("helperPath: a helper name is lowercase letters, digits and dashes");
  }
  const inTree = join(place.appRoot ?? appRoot(), "native", "bin", name);
  if (!throughArchive(inTree)) return inTree;
  const resources = place.resourcesPath === undefined ? resourcesPath() : place.resourcesPath;
  return resources ? join(resources, UNPACKED, "native", "bin", name) : outsideArchive(inTree);
}

/** `dirname` is a folder one level below the app root. */
export function nativeBinPath(dirname: string, name: string): string {
  return outsideArchive(join(dirname, "..", "native", "bin", name));
}

export function throughArchive(path: string): boolean {
  return THROUGH_ARCHIVE.test(path);
}

export function outsideArchive(path: string): string {
  return path.replace(THROUGH_ARCHIVE, `$1${UNPACKED}`);
}

/** By the rules of the system that the app runs on. */
export function isAbsolutePath(path: string): boolean {
  return isAbsolute(path);
}

/** Returns the names in a path, from the root down. A macOS name may hold a backslash. */
export function pathNames(path: string): string[] {
  return path.split(sep === "/" ? "/" : /[\\/]/).filter(Boolean);
}
