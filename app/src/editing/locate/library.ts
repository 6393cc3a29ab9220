/**
 * NAME     library: finds the folders in which Final Cut keeps or links recordings
 * NOTES    Read only. A library's own stores are never entered.
 */
import { readdir, realpath, stat } from "node:fs/promises";
import { basename, isAbsolute, join, normalize, sep } from "node:path";
import { isRecord } from "#main/shared/values.ts";
import { said } from "./said.ts";

export const VIDEO_EXT = /\.(?:mov|mp4|m4v)$/i;
export const LIBRARY_EXT = /\.fcpbundle$/i;
const STORE = /\.(?:fcpevent|flexolibrary)$/i;
/** An event keeps its recordings, or links to them, in a folder of this name. */
export const MEDIA = "Original Media";

const MAX_FOLDERS = 200;
const MAX_ENTRIES = 2000;

export interface LibraryPlace {
  library: string;
  name: string;
  event: string;
  /** The file lies in the event's folder of recordings. */
  originalMedia: boolean;
}

/** Follows no link. Returns null for a path outside any library. */
export function libraryOf(file: unknown): LibraryPlace | null {
  if (typeof file !== "string" || !isAbsolute(file)) return null;
  const names = normalize(file).split(sep);
  const at = names.findIndex((name) => LIBRARY_EXT.test(name));
  const [event, ...inside] = names.slice(at + 1);
  if (at < 0 || inside.length === 0 || !isPlainName(event)) return null;
  return {
    library: names.slice(0, at + 1).join(sep),
    name: (names[at] ?? "").replace(LIBRARY_EXT, ""),
    event,
    originalMedia: inside.length === 2 && inside[0] === MEDIA,
  };
}

export function isStore(name: string): boolean {
  return STORE.test(name);
}

function isPlainName(name: unknown): name is string {
  return (
    typeof name === "string" &&
    name !== "" &&
    !name.startsWith(".") &&
    !/[/\\]/.test(name) &&
    !isStore(name)
  );
}

export interface MediaFolder {
  library: string;
  event: string;
  dir: string;
}

/** Each note once, in the order met. */
export type Note = (word: string) => void;

export interface LibraryRequest {
  inventory?: unknown;
  media?: unknown;
  libraries?: unknown;
}

export async function mediaFolders(request: LibraryRequest, note: Note): Promise<MediaFolder[]> {
  const folders = new Map<string, MediaFolder>();
  const add = async (library: string, event: string) => {
    const dir = join(library, event, MEDIA);
    if (folders.has(dir) || !(await isFolder(dir))) return;
    if (folders.size >= MAX_FOLDERS) note("folders-truncated");
    else folders.set(dir, { library, event, dir });
  };

  for (const { path, events } of listedLibraries(request.inventory, note)) {
    for (const event of events) await add(path, event);
  }
  for (const library of givenLibraries(request)) {
    for (const event of await eventsOf(library)) await add(library, event);
  }
  return [...folders.values()];
}

/** The libraries that are known, whether or not they could be searched. */
export function knownLibraries(request: LibraryRequest): string[] {
  const listed = listedLibraries(request.inventory, () => {}).map(({ path }) => path);
  return [...new Set([...givenLibraries(request), ...listed])];
}

function listedLibraries(inventory: unknown, note: Note): { path: string; events: string[] }[] {
  if (!isRecord(inventory)) return [];
  if (inventory["ok"] !== true) {
    note(`inventory-${said(inventory["why"], 40) || "unread"}`);
    return [];
  }
  const libraries = Array.isArray(inventory["libraries"]) ? inventory["libraries"] : [];
  return libraries.filter(isRecord).flatMap(({ path, events }) => {
    if (!isLibrary(path)) {
      note("library-without-path");
      return [];
    }
    const names = (Array.isArray(events) ? events : []).map((event: unknown) =>
      isRecord(event) ? event["name"] : null,
    );
    return [{ path: normalize(path), events: names.filter(isPlainName) }];
  });
}

function givenLibraries({ media, libraries }: LibraryRequest): string[] {
  const given = Array.isArray(libraries) ? libraries.filter(isLibrary).map(normalize) : [];
  return [...new Set([libraryOf(media)?.library ?? [], given].flat())];
}

function isLibrary(path: unknown): path is string {
  return typeof path === "string" && isAbsolute(path) && LIBRARY_EXT.test(path);
}

async function eventsOf(library: string): Promise<string[]> {
  const entries = await readdir(library, { withFileTypes: true }).catch(() => []);
  return entries
    .filter((entry) => entry.isDirectory() && isPlainName(entry.name))
    .map(({ name }) => name)
    .filter((name) => !name.startsWith("__"))
    .toSorted();
}

async function isFolder(path: string): Promise<boolean> {
  return stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  );
}

// ---- Files in a folder

export interface Entry {
  name: string;
  /** As the folder lists it. */
  file: string;
  link: boolean;
}

/** Returns null for a folder that can't be listed. */
export async function listFolder(
  dir: string,
  accepts: (name: string) => boolean,
): Promise<Entry[] | null> {
  const entries = await readdir(dir, { withFileTypes: true }).catch(() => null);
  if (!entries) return null;
  // Sifted before they are counted: an event can hold thousands of stills beside one recording.
  return entries
    .filter(({ name }) => !name.startsWith(".") && !isStore(name) && accepts(name))
    .slice(0, MAX_ENTRIES)
    .filter((entry) => entry.isFile() || entry.isSymbolicLink())
    .map((entry) => ({
      name: entry.name,
      file: join(dir, entry.name),
      link: entry.isSymbolicLink(),
    }));
}

export interface Found {
  /** The file itself. */
  file: string;
  /** Its path as listed: a link, for media left where it was. */
  listed: string;
  name: string;
  linked: boolean;
  bytes: number;
}

/** Returns null for media that is gone. */
export async function resolveEntry({ file: listed, link }: Entry): Promise<Found | null> {
  try {
    const file = link ? await realpath(listed) : listed;
    const found = await stat(file);
    if (!found.isFile()) return null;
    return { file, listed, name: basename(listed), linked: link, bytes: found.size };
  } catch {
    return null;
  }
}
