/**
 * NAME     helper-lookup: finds a native helper's program on Windows
 * PURPOSE  Every area starts the same file, outside the app archive.
 * SCOPE    findHelper, helperFinder
 */
import { join, win32 } from "node:path";
import { outsideArchive } from "#main/shared/paths.ts";
import { firstOutsideArchive, searchedOnce } from "../helper-file.ts";
import type { PlatformIo } from "../io.ts";

export const WIN_BIN_DIR = "win32-x64";
const HELPER_NAME = /^[a-z][a-z0-9-]{0,40}$/;

type Places = Pick<PlatformIo, "appRoot" | "resourcesPath">;

/** `name` is without `.exe`. */
export function findHelper(name: string, { appRoot, resourcesPath }: Places): string | null {
  if (!HELPER_NAME.test(name)) return null;
  const file = ["native", "bin", WIN_BIN_DIR, `${name}.exe`];
  return firstOutsideArchive([
    join(appRoot, ...file),
    ...(resourcesPath ? [outsideArchive(win32.join(resourcesPath, "app.asar", ...file))] : []),
  ]);
}

export function helperFinder(name: string, places: Places): () => string | null {
  return searchedOnce(() => findHelper(name, places));
}
