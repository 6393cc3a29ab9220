/**
 * NAME     helper-file: finds the executable file of a native helper
 * PURPOSE  The shell's file APIs can read inside the app archive, but a process cannot be started
 *          from there.
 * SCOPE    firstOutsideArchive, searchedOnce, for both adapters' helper lookup
 */
import { statSync } from "node:fs";
import { throughArchive } from "#main/shared/paths.ts";

export function firstOutsideArchive(places: readonly string[]): string | null {
  return places.find((place) => !throughArchive(place) && isFile(place)) ?? null;
}

/** Caches the first result: a missing helper stays missing until the app restarts. */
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
