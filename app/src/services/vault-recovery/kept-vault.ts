/**
 * NAME     kept-vault: folders that hold a vault and its accounts after they were set aside
 * PURPOSE  Data that cannot be opened now is kept intact and can be restored later.
 * SCOPE    Operations on the sets' notes, for the launch step, its notices and the Settings row.
 * NOTES    `root` is the user data folder. Items are only ever renamed, and the app never deletes a set.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, rmdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { ACCOUNTS } from "#main/services/settings/namespaces.ts";
import { pathExists, writeFileAtomicSync } from "#main/shared/files.ts";
import { parseRecord } from "#main/shared/values.ts";
import { PEPPER_FILE, VAULT_FILE } from "#main/services/security/vault.ts";

const KEPT_PREFIX = "kept-";
const KEPT_FILE = "kept.json";
const KEPT_VERSION = 1;
/** After "Not now" the same set is not offered again for a week. */
export const NOT_NOW_MS = 604_800_000;
/** Account folders are named with the vault's secret, so they only make sense together. */
export const SET_ITEMS = [VAULT_FILE, PEPPER_FILE, ACCOUNTS];
const KEPT_NAME = /^kept-(\d{8})-(\d{6})(?:-(\d{1,2}))?$/;

export interface KeptNote {
  v: 1;
  /** locked: no local key opened it. replaced: another set was restored in its place. */
  why: "locked" | "replaced";
  at?: string;
  /** Contains no user data; never offered. */
  empty?: true;
  /** Never announced, offered or shown. */
  stranded?: true;
  told?: true;
  /** The user asked to restore it at the next start. */
  back?: true;
  notNowAt?: string;
  /** The key tag that it was last tried with. */
  keyTag?: string;
  /** It opened on that try and awaits the user's decision. */
  opens?: true;
  /** Records a move in progress, out or back, so that the next start can finish it. */
  leaving?: string[];
  coming?: true;
}

export interface KeptSet {
  name: string;
  folder: string;
  note: KeptNote;
}

/** Newest first. Folders without a note are ignored. */
export function listKept(root: string): KeptSet[] {
  let names: string[];
  try {
    names = readdirSync(root);
  } catch {
    return [];
  }
  return names
    .filter((name) => KEPT_NAME.test(name))
    .sort((a, b) => ageOf(b) - ageOf(a))
    .flatMap((name) => {
      const note = readNote(root, name);
      return note ? [{ name, folder: join(root, name), note }] : [];
    });
}

function ageOf(name: string): number {
  const [, date = "", time = "", suffix = "1"] = KEPT_NAME.exec(name) ?? [];
  return Number(date + time) * 100 + Number(suffix);
}

function readNote(root: string, name: string): KeptNote | null {
  if (!KEPT_NAME.test(name)) return null;
  try {
    return noteIn(readFileSync(join(root, name, KEPT_FILE), "utf8"));
  } catch {
    return null;
  }
}

function noteIn(text: string): KeptNote | null {
  const stored = parseRecord(text);
  const why = stored?.["why"];
  if (stored?.["v"] !== KEPT_VERSION || (why !== "locked" && why !== "replaced")) return null;
  const { at, notNowAt, keyTag, leaving } = stored;
  return {
    v: KEPT_VERSION,
    why,
    ...(typeof at === "string" && { at }),
    ...(stored["empty"] === true && { empty: true }),
    ...(stored["stranded"] === true && { stranded: true }),
    ...(stored["told"] === true && { told: true }),
    ...(stored["back"] === true && { back: true }),
    ...(typeof notNowAt === "string" && { notNowAt }),
    ...(typeof keyTag === "string" && { keyTag }),
    ...(stored["opens"] === true && { opens: true }),
    ...(Array.isArray(leaving) && { leaving: SET_ITEMS.filter((item) => leaving.includes(item)) }),
    ...(stored["coming"] === true && { coming: true }),
  };
}

export function writeNote(folder: string, note: KeptNote): void {
  writeFileAtomicSync(join(folder, KEPT_FILE), JSON.stringify(note));
}

/** Returns false if the set does not exist or its note could not be written. */
export function changeNote(root: string, name: string, change: Partial<KeptNote>): boolean {
  const note = readNote(root, name);
  if (!note) return false;
  try {
    writeNote(join(root, name), { ...note, ...change });
    return true;
  } catch {
    return false;
  }
}

// ---- what the user is told and asked --------------------------------------------------------------------------------

/** Returns the newest locked set, unless the user has already been told about it. */
export function untold(root: string): string | null {
  const newest = listKept(root).find(({ note }) => note.why === "locked" && !note.stranded);
  return newest && !newest.note.told ? newest.name : null;
}

export function markTold(root: string, name: string): boolean {
  return changeNote(root, name, { told: true });
}

export function chooseBack(root: string, name: string): boolean {
  return changeNote(root, name, { back: true });
}

export function notNow(root: string, name: string, at: number): boolean {
  return changeNote(root, name, { notNowAt: new Date(at).toISOString() });
}

/** Returns the set that Settings offers to restore. */
export function row(root: string): { name: string; at: string | null } | null {
  const set = listKept(root).find(
    ({ folder, note }) =>
      note.why === "replaced" &&
      !note.empty &&
      !note.stranded &&
      pathExists(join(folder, VAULT_FILE)),
  );
  return set ? { name: set.name, at: set.note.at ?? null } : null;
}

// ---- folders --------------------------------------------------------------------------------------------------------

/** 20260105-093000, in UTC. */
export function stampOf(time: number): string {
  return new Date(time).toISOString().slice(0, 19).replace(/[-:]/g, "").replace("T", "-");
}

export function newKeptDir(root: string, now: number): string {
  const base = KEPT_PREFIX + stampOf(now);
  for (let count = 1; count <= 99; count++) {
    const folder = join(root, count === 1 ? base : `${base}-${count}`);
    if (pathExists(folder)) continue;
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    return folder;
  }
  throw new Error("no free kept folder name");
}

type Rename = (from: string, to: string) => void;

/** Moves all items that exist and have a free destination, or none. Throws the error that stopped the move. */
export function moveAll(
  from: string,
  to: string,
  { items = SET_ITEMS, rename = renameSync }: { items?: string[]; rename?: Rename } = {},
): void {
  const moved: string[] = [];
  try {
    for (const item of items) {
      if (!pathExists(join(from, item)) || pathExists(join(to, item))) continue;
      rename(join(from, item), join(to, item));
      moved.push(item);
    }
  } catch (error) {
    for (const item of moved.reverse()) {
      try {
        rename(join(to, item), join(from, item));
      } catch {
        // The note still records the move, so the next start finishes it.
      }
    }
    throw error;
  }
}

/** Removes an emptied set's folder. A folder with other content stays. */
export function dropKept(folder: string): boolean {
  try {
    const left = readdirSync(folder).filter((name) => !name.startsWith(KEPT_FILE));
    if (left.length > 0) return false;
    rmSync(join(folder, KEPT_FILE), { force: true });
    for (const name of readdirSync(folder)) rmSync(join(folder, name), { force: true });
    rmdirSync(folder);
    return true;
  } catch {
    return !pathExists(folder);
  }
}
