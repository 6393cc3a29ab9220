/**
 * NAME     helper-path: where a native helper lies on disk
 * PURPOSE  a program inside the app archive can neither be started nor have its signature checked; its unpacked twin can
 * SCOPE    helperPath (a helper by name), nativeBinPath (beside a given folder), outsideArchive and throughArchive for the
 *          platform's own finders
 */
import { join } from "node:path";
import { appRoot, resourcesPath } from "./app-root.ts";

const ARCHIVE = "app.asar";
const UNPACKED = `${ARCHIVE}.unpacked`;
/** The archive as a whole segment with something below it; never its unpacked twin. */
const THROUGH_ARCHIVE = /(^|[\\/])app\.asar(?=[\\/])/;
const HELPER_NAME = /^[a-z][a-z0-9-]{0,40}$/;

export interface HelperPlace {
  appRoot?: string;
  resourcesPath?: string | null;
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
