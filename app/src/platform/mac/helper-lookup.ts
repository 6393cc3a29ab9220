/**
 * NAME     helper-lookup: finds a native helper's program on macOS
 * PURPOSE  Every area starts the same file, outside the app archive.
 * SCOPE    findHelper, helperFinder
 */
import { posix } from "node:path";
import { helperPath, outsideArchive } from "#main/shared/paths.ts";
import { firstOutsideArchive, searchedOnce } from "../helper-file.ts";
import type { PlatformIo } from "../io.ts";

type Places = Pick<PlatformIo, "appRoot" | "resourcesPath">;

export function findHelper(name: string, places: Places): string | null {
  const { resourcesPath } = places;
  return firstOutsideArchive([
    helperPath(name, places),
    ...(resourcesPath
      ? [outsideArchive(posix.join(resourcesPath, "app.asar", "native", "bin", name))]
      : []),
  ]);
}

export function helperFinder(name: string, places: Places): () => string | null {
  return searchedOnce(() => findHelper(name, places));
}
