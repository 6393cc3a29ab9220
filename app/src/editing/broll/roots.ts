/**
 * NAME     roots: finds the folders that an edit's cutaways may come from
 * NOTES    Read only. A library's own stores are never entered, and no link to a folder is followed.
 */
import { lstat, readdir, realpath } from "node:fs/promises";
import { isAbsolute, join, normalize, sep } from "node:path";
import { isStore, LIBRARY_EXT, libraryOf, MEDIA } from "../locate/library.ts";

export const MAX_ROOTS = 32;
/** Names looked at in one walk, one library, or one search for a link. */
export const MAX_ENTRIES = 5000;

/** An absolute path that names one place in one way. */
export function isPlainPath(path: unknown): path is string {
  return (
    typeof path === "string" &&
    isAbsolute(path) &&
    normalize(path) === path &&
    !path.endsWith(sep) &&
    !path.includes("\0")
  );
}

/** Sorted, each once. A library stands for its events' folders of recordings. */
export async function libraryRoots(folders: readonly unknown[]): Promise<string[]> {
  const roots = new Set<string>();
  for (const folder of folders.filter(isPlainPath)) {
    if (!(await isRealFolder(folder))) continue;
    for (const root of LIBRARY_EXT.test(folder) ? await mediaOf(folder) : [folder]) roots.add(root);
  }
  return [...roots].toSorted().slice(0, MAX_ROOTS);
}

/** The folder in which a recording's event keeps it. Null outside a library. */
export function eventRootOf(file: string): string | null {
  const place = libraryOf(file);
  if (!place) return null;
  const root = join(place.library, place.event, MEDIA);
  return normalize(file).startsWith(root + sep) ? root : null;
}

/** The same folder for a recording that Final Cut left in its place, and only linked from the event. */
export async function linkedEventRoot(
  file: string,
  library: string | null,
): Promise<string | null> {
  const real = await realpath(file).catch(() => null);
  if (!real || !isPlainPath(library) || !LIBRARY_EXT.test(library)) return null;
  let seen = 0;
  for (const root of await mediaOf(library)) {
    const entries = await readdir(root, { withFileTypes: true }).catch(() => []);
    for (const entry of entries) {
      if (++seen > MAX_ENTRIES) return null;
      if (!entry.isSymbolicLink()) continue;
      if ((await realpath(join(root, entry.name)).catch(() => null)) === real) return root;
    }
  }
  return null;
}

/** Each event's folder of recordings, in the events' order. */
async function mediaOf(library: string): Promise<string[]> {
  const entries = await readdir(library, { withFileTypes: true }).catch(() => []);
  const events = entries
    .slice(0, MAX_ENTRIES)
    .filter((entry) => entry.isDirectory() && !entry.name.startsWith(".") && !isStore(entry.name))
    .map(({ name }) => join(library, name, MEDIA))
    .toSorted();
  const found: string[] = [];
  for (const folder of events) if (await isRealFolder(folder)) found.push(folder);
  return found;
}

/** A link to a folder is none. */
async function isRealFolder(path: string): Promise<boolean> {
  return lstat(path).then(
    (found) => found.isDirectory(),
    () => false,
  );
}
