/**
 * NAME     kept-vault: folders in which a vault and its accounts lie aside, whole
 * PURPOSE  what cannot be opened today is neither deleted nor in the way, and finds back
 * SCOPE    the notes' small operations for the launch step, the notices after it and the row in Settings
 * NOTES    `root` is the user data folder. Things are only ever renamed. The app deletes no set: the user does.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, rmdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { ACCOUNTS } from "#main/services/settings/namespaces.ts";
import { pathExists, writeFileAtomicSync } from "#main/shared/files.ts";
import { parseRecord } from "#main/shared/values.ts";
import { PEPPER_FILE, VAULT_FILE } from "#main/services/security/vault.ts";

export const KEPT_PREFIX = "kept-";
export const KEPT_FILE = "kept.json";
export const KEPT_VERSION = 1;
/** After "Not now" the same set is not offered again for a week. */
export const NOT_NOW_MS = 604_800_000;
/** Account folders are named with the vault's secret, so they only make sense together. */
export const SET_ITEMS = [VAULT_FILE, PEPPER_FILE, ACCOUNTS];
const KEPT_NAME = /^kept-(\d{8})-(\d{6})(?:-(\d{1,2}))?$/;

export interface KeptNote {
  v: 1;
  /** locked: no key here opened it. replaced: it made way for another set. */
  why: "locked" | "replaced";
  at?: string;
  /** Held nothing of the user's; never offered. */
  empty?: true;
  /** Never spoken of, offered or shown. */
  stranded?: true;
  told?: true;
  /** The user asked for it; it comes back at the next start. */
  back?: true;
  notNowAt?: string;
  /** The key situation it was last tried with. */
  keyTag?: string;
  /** It opened then, and waits for the user's word. */
  opens?: true;
  /** What is on its way into this folder, or the set on its way back; a start that was cut short is gone on with. */
  leaving?: string[];
  coming?: true;
}

export interface KeptSet {
  name: string;
  folder: string;
  note: KeptNote;
}

/** Newest first. Folders without a note are none of ours. */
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

export function readNote(root: string, name: string): KeptNote | null {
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

/** False: no such set, or its note could not be written. */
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

/** The newest set that was locked away, unless the user has heard of it. */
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

/** The one set that Settings offers back. */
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

/** All that is there and has room moves, or nothing does; throws what kept it from moving. */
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
        // the note still says that it is moving: the next start goes on from here
      }
    }
    throw error;
  }
}

/** Takes away an emptied set's folder; one that still holds anything stays. */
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
