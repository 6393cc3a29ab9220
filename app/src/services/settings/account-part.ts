/**
 * NAME     account-part: the account-scoped part of the settings
 * PURPOSE  Profile, memory, vocabulary and folders belong to the account, not to the computer.
 * SCOPE    createAccountPart, used by the settings store. Preference sync also uses ACCOUNT_SCOPED_KEYS.
 * NOTES    While the current account folder is unknown, no account data is read or saved.
 */
import { lstatSync, readdirSync, renameSync, rmSync } from "node:fs";
import { join, resolve } from "node:path";
import type { StoredSettings } from "#bridge/types/settings.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import { namesIn, pathExists } from "#main/shared/files.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import { DEFAULTS } from "./defaults.ts";
import { KEY_RETRY_MS } from "./machine-key.ts";
import { mergeSettings } from "./merge.ts";
import {
  ACCOUNTS,
  type AccountsIndex,
  dirOf,
  isAccountKey,
  LOCAL,
  readIndex,
  validKey,
  writeIndex,
} from "./namespaces.ts";
import type { FileRead, SealedFiles } from "./sealed-file.ts";

export const ACCOUNT_SCOPED_KEYS = [
  "account",
  "userName",
  "resume",
  "memoryProfile",
  "memoryVolatile",
  "vocabulary",
  "knowledgeDir",
  "personaDir",
] as const satisfies (keyof StoredSettings)[];

export const PROFILE_FILE = "profile.json";

/** Only the scoped keys that the record holds. */
export function pickScoped(values: object): UnknownRecord {
  const held = new Map<string, unknown>(Object.entries(values));
  return Object.fromEntries(
    ACCOUNT_SCOPED_KEYS.filter((key) => held.has(key)).map((key) => [key, held.get(key)]),
  );
}

export function SCOPED_DEFAULTS(): UnknownRecord {
  return structuredClone(pickScoped(DEFAULTS));
}

export interface AccountPart {
  currentAccountNamespace(): string | null;
  /** True if no namespace is current because the index could not be read. */
  accountsUnreadable(): boolean;
  /** Returns false if refused, with nothing moved or written. Throws when the index cannot be written. */
  useAccountNamespace(key: string): boolean;
  currentAccountDir(): string | null;
  /** Call after the `accounts` folder has been replaced. */
  rereadAccounts(): void;
  /** Retries a postponed profile move. Returns true if this call completed it. */
  finishProfileMove(): boolean;
  /** Returns the values that override the device settings, or null if the device's own values apply. */
  readScoped(): FileRead | null;
  /** Saves the account's share; `rest` belongs to the device. */
  saveScoped(patch: UnknownRecord): { rest: UnknownRecord; error: string | null };
}

export interface AccountPartDeps {
  userData: string;
  home: string;
  deviceFile: string;
  files: SealedFiles;
  clock: Pick<Clock, "now" | "monotonic">;
}

export function createAccountPart(deps: AccountPartDeps): AccountPart {
  const root = join(deps.userData, ACCOUNTS);
  let known = false;
  let unreadable = false;
  let current: string | null = null;
  let movePending = false;
  let moveAgainAt = -Infinity;

  function namespace(): string | null {
    if (known) return current;
    known = true;
    const index = readIndex(root);
    unreadable = index.unreadable === true;
    current = unreadable ? null : index.current;
    movePending = !unreadable && owed(index, current);
    return current;
  }

  function move(key: string): boolean {
    try {
      const folder = dirOf(root, key);
      return folder !== null && migrateLegacyProfile(deps, folder);
    } catch {
      return false;
    }
  }

  function useAccountNamespace(key: string): boolean {
    if (!validKey(key)) return false;
    const index = readIndex(root);
    if (index.unreadable) {
      known = true;
      unreadable = true;
      current = null;
      movePending = false;
      return false;
    }
    const isOwed = owed(index, key);
    const migrated = index.migrated || (isOwed && move(key));
    const owedTo = isOwed ? key : index.owedTo;
    try {
      writeIndex(root, { current: key, migrated, ...(owedTo && !migrated ? { owedTo } : {}) });
    } catch (error) {
      // Even on a full disk, a sign-out must close the account's folder. The next start signs out of it again.
      if (key !== LOCAL) throw error;
    }
    known = true;
    unreadable = false;
    current = key;
    movePending = isOwed && !migrated;
    moveAgainAt = -Infinity;
    return true;
  }

  function finishProfileMove(): boolean {
    const key = namespace();
    if (!movePending || key === null || deps.clock.monotonic() < moveAgainAt) return false;
    if (!move(key)) {
      moveAgainAt = deps.clock.monotonic() + KEY_RETRY_MS;
      return false;
    }
    movePending = false;
    try {
      writeIndex(root, { current: key, migrated: true });
    } catch {
      // a later start finds nothing left to move
    }
    return true;
  }

  function readProfile(key: string): FileRead | null {
    const folder = accountDir(key);
    return folder ? deps.files.readJson(join(folder, PROFILE_FILE), SCOPED_DEFAULTS()) : null;
  }

  function accountDir(key: string): string | null {
    return attempt(() => dirOf(root, key)) ?? null;
  }

  return {
    currentAccountNamespace: namespace,
    accountsUnreadable: () => namespace() === null && unreadable,
    useAccountNamespace,
    finishProfileMove,
    currentAccountDir() {
      const key = namespace();
      return key && accountDir(key);
    },
    rereadAccounts() {
      known = false;
      moveAgainAt = -Infinity;
    },
    readScoped() {
      const key = namespace();
      // The device's file may hold another account's profile.
      if (unreadable) return { values: SCOPED_DEFAULTS(), trouble: "unreadable" };
      if (!key || movePending) return null;
      const read = readProfile(key) ?? { values: SCOPED_DEFAULTS(), trouble: "unreadable" };
      return { ...read, values: pickScoped(read.values) };
    },
    saveScoped(patch) {
      const key = namespace();
      if (!unreadable && (!key || movePending)) return { rest: patch, error: null };
      const scoped = pickScoped(patch);
      const rest = Object.fromEntries(Object.entries(patch).filter(([name]) => !(name in scoped)));
      if (Object.keys(scoped).length === 0) return { rest, error: null };
      if (!key) return { rest, error: "settings-unreadable" };
      const folder = accountDir(key);
      const profile = readProfile(key);
      if (!folder || !profile) return { rest, error: "no-namespace" };
      if (profile.trouble === "unreadable") return { rest, error: "settings-unreadable" };
      if (profile.trouble === "no-key") return { rest, error: "no-machine-key" };
      const merged = pickScoped(mergeSettings(profile.values, scoped));
      const written = deps.files.writeJson(join(folder, PROFILE_FILE), merged);
      return { rest, error: written.ok ? null : written.error };
    },
  };
}

/** Data saved before the first sign-in belongs to the first account that signs in. */
function owed(index: AccountsIndex, key: string | null): boolean {
  if (index.migrated || key === LOCAL || !isAccountKey(key)) return false;
  return index.owedTo === undefined || index.owedTo === key;
}

// ---- what was saved before the first sign-in ------------------------------------------------------------------------

const PERSONA = "persona";
const KNOWLEDGE = "knowledge";
/**
 * Paths that features write directly into the user data folder before the first sign-in. The persona folder moves
 * last, because the setting that points at it changes only after everything else has moved.
 */
export const LEGACY_ACCOUNT_PATHS = [
  "projects",
  "sessions",
  "current-meeting.txt",
  "current-notes.md",
  "current-auto-recap.md",
  KNOWLEDGE,
  PERSONA,
];

/**
 * Moves data saved before the first sign-in to the first account. Every fresh install runs this. If interrupted, each
 * item is in its old place, its new place or both. Returns false if something remains to be moved.
 */
function migrateLegacyProfile(deps: AccountPartDeps, folder: string): boolean {
  const { files, deviceFile, userData } = deps;
  const device = files.readJson(deviceFile, DEFAULTS);
  if (device.trouble === "no-key" || device.trouble === "unreadable") return false;
  const allMoved = LEGACY_ACCOUNT_PATHS.every((name) =>
    moved(join(userData, name), join(folder, name)),
  );
  if (!allMoved) return false;

  const blank = SCOPED_DEFAULTS();
  const saved = pickScoped(device.values);
  const legacy = mergeSettings(saved, inNewPlaces(saved, deps, folder));
  const profileFile = join(folder, PROFILE_FILE);
  const hadProfile = pathExists(profileFile);
  if (!hadProfile && !files.writeJson(profileFile, legacy).ok) return false;
  if (hadProfile && !same(saved, blank)) {
    // Keep the account's profile, and back up the device file's values beside it.
    const own = pickScoped(files.readJson(profileFile, blank).values);
    const kept = `${profileFile}.before-${deps.clock.now()}`;
    if (!same(own, legacy) && !files.writeJson(kept, legacy).ok) return false;
  }
  if (files.writeJson(deviceFile, { ...device.values, ...blank }).ok) return true;
  // Until the move completes, edits go to the device file, and a leftover profile would override them.
  if (!hadProfile) rmSync(profileFile, { force: true });
  return false;
}

/** Never replaces a file. A folder that the account has begun meanwhile takes in what it lacks. */
function moved(from: string, to: string): boolean {
  if (!pathExists(from)) return true;
  try {
    if (!pathExists(to)) renameSync(from, to);
    else if ([from, to].every((path) => lstatSync(path).isDirectory()))
      return readdirSync(from).every((name) => moved(join(from, name), join(to, name)));
    return true;
  } catch {
    return false;
  }
}

function inNewPlaces(saved: UnknownRecord, deps: AccountPartDeps, folder: string): UnknownRecord {
  const { personaDir, knowledgeDir } = saved;
  const oldKnowledge = join(deps.home, ".appdata", "knowledge");
  const oldPersona = join(deps.userData, PERSONA);
  const follows =
    typeof personaDir === "string" &&
    personaDir !== "" &&
    resolve(personaDir) === resolve(oldPersona);
  const hasOldKnowledge =
    knowledgeDir === "" &&
    pathExists(oldKnowledge) &&
    namesIn(join(folder, KNOWLEDGE)).every((name) => name.startsWith("."));
  return {
    ...(follows ? { personaDir: join(folder, PERSONA) } : {}),
    ...(hasOldKnowledge ? { knowledgeDir: oldKnowledge } : {}),
  };
}

function same(a: UnknownRecord, b: UnknownRecord): boolean {
  return JSON.stringify(a) === JSON.stringify(b);
}
