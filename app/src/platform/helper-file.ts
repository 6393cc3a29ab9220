/**
 * NAME     helper-file: the file that a native helper is started from
 * PURPOSE  the shell's own file reads see into the app archive, but no process can be started there
 * SCOPE    firstOutsideArchive, searchedOnce, for both adapters' helper lookup
 */
import { statSync } from "node:fs";
import { throughArchive } from "#main/shared/paths.ts";

export function firstOutsideArchive(places: readonly string[]): string | null {
  return places.find((place) => !throughArchive(place) && isFile(place)) ?? null;
}

/** A helper missing at the first ask stays missing until the app starts again. */
export function searchedOnce(search: () => string | null): () => string | null {
  let found: string | null | undefined;
  return () => (found === undefined ? (found = search()) : found);
}

function isFile(path: string): boolean {
  try {
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
