/**
 * NAME     terminal-files: the folders and files that a simulated terminal works on
 * PURPOSE  Commands change them, and later commands see the change.
 * SCOPE    createFiles, Trouble
 * NOTES    A path is absolute and uses "/" on both systems. Names match in any case, as on a new Mac or PC.
 */
import { posix } from "node:path";

const REASONS = ["missing", "folder", "not-folder", "exists", "has-children", "inside"] as const;
export type Reason = (typeof REASONS)[number];

/** Why a file operation was refused. Each shell has its own words for it. */
export class Trouble extends Error {
  readonly reason: Reason;
  readonly path: string;

  constructor(reason: Reason, path: string) {
    super(`${reason}: ${path}`);
    this.reason = reason;
    this.path = path;
  }
}

export interface Entry {
  /** Null for a folder. */
  text: string | null;
  changed: string;
}
export type Files = ReturnType<typeof createFiles>;

/** Places `texts` in the home folder. A null text is an empty folder. */
export function createFiles(
  home: string,
  texts: Readonly<Record<string, string | null>>,
  { saved, ...when }: { before: string; now: string; saved: (path: string, text: string) => void },
) {
  const all = new Map<string, Entry>([["/", { text: null, changed: when.before }]]);
  const put = (path: string, text: string | null, changed = when.now) =>
    void all.set(path, { text, changed });

  for (const [name, text] of Object.entries(texts)) {
    const path = posix.join(home, name);
    const above = path.split("/").slice(1, -1);
    for (const i of above.keys()) put(`/${above.slice(0, i + 1).join("/")}`, null, when.before);
    put(path, text, when.before);
  }

  /** Returns the path as it was written when the file was made. */
  function known(path: string): string | undefined {
    const low = path.toLowerCase();
    return all.has(path) ? path : [...all.keys()].find((one) => one.toLowerCase() === low);
  }
  function entry(path: string): Entry {
    return all.get(known(path) ?? "") ?? raise("missing", path);
  }
  const isFolder = (path: string) => all.get(known(path) ?? "")?.text === null;
  /** The entry itself, and everything in it. */
  const tree = (path: string) => [...all.keys()].filter((one) => isWithin(one, path));

  /** Returns where a new entry goes: into the target if that is a folder. */
  function landing(from: string, to: string): string {
    const target = isFolder(to) ? posix.join(known(to) ?? to, posix.basename(from)) : to;
    if (isWithin(target.toLowerCase(), from.toLowerCase())) raise("inside", target);
    if (isFolder(from) && known(target) !== undefined) raise("exists", target);
    return place(target);
  }
  /** Returns the path under which an entry can be written. */
  function place(path: string): string {
    const above = known(posix.dirname(path));
    if (above === undefined) return raise("missing", path);
    if (!isFolder(above)) return raise("not-folder", path);
    return known(path) ?? posix.join(above, posix.basename(path));
  }

  return {
    has: (path: string) => known(path) !== undefined,
    isFolder,
    /** Returns the folder's path with its names in their own case. */
    folder(path: string): string {
      if (entry(path).text !== null) raise("not-folder", path);
      return known(path) ?? path;
    },
    read: (path: string): string => entry(path).text ?? raise("folder", path),
    entry,
    names(folder: string): string[] {
      const above = known(folder);
      return [...all.keys()]
        .filter((one) => one !== "/" && posix.dirname(one) === above)
        .map((one) => posix.basename(one))
        .toSorted();
    },
    write(path: string, text: string): void {
      if (isFolder(path)) raise("folder", path);
      put(place(path), text);
      saved(path, text);
    },
    makeFolder(path: string): void {
      if (known(path) !== undefined) raise("exists", path);
      put(place(path), null);
    },
    copy(from: string, to: string): void {
      entry(from);
      const source = known(from) ?? from;
      const target = landing(source, to);
      for (const one of tree(source)) put(target + one.slice(source.length), entry(one).text);
    },
    move(from: string, to: string): void {
      entry(from);
      const source = known(from) ?? from;
      const target = landing(source, to);
      for (const one of tree(source)) {
        all.set(target + one.slice(source.length), entry(one));
        all.delete(one);
      }
    },
    remove(path: string): void {
      entry(path);
      for (const one of tree(known(path) ?? path)) if (one !== "/") all.delete(one);
    },
  };
}

function isWithin(path: string, folder: string): boolean {
  return path === folder || path.startsWith(folder === "/" ? "/" : `${folder}/`);
}

function raise(reason: Reason, path: string): never {
  throw new Trouble(reason, path);
}
