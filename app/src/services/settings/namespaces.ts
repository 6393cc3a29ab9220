/**
 * NAME     namespaces: per-account folders and the index of the current one
 * PURPOSE  Users who share a computer never read or write each other's data.
 * SCOPE    keyFor, validKey, dirOf, wipe, readIndex, writeIndex. `root` is always the `accounts` folder.
 * NOTES    Folder names are keyed hashes, so the disk does not reveal who has an account. Signed out is `local`.
 */
import { createHmac } from "node:crypto";
import { chmodSync, mkdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { errorCode } from "#main/shared/errors.ts";
import { PERSISTED } from "#main/shared/persisted-constants.ts";
import { parseRecord } from "#main/shared/values.ts";
import { writeFileAtomicSync } from "#main/shared/files.ts";

/** In the user data folder. */
export const SETTINGS_FILE = "settings.json";
export const ACCOUNTS = "accounts";
export const LOCAL = "local";
const INDEX = "index.json";
const ACCOUNT_KEY = /^[0-9a-f]{32}$/;
const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i;

export interface AccountsIndex {
  current: string | null;
  /** True once pre-account data has been moved to an account. */
  migrated: boolean;
  /** The account that a postponed move is reserved for. */
  owedTo?: string;
}

export interface AccountsIndexRead extends AccountsIndex {
  /** The index exists but cannot be read now. Do not act on the other fields. */
  unreadable?: true;
}

/** Returns null for an invalid secret or account id. */
export function keyFor(secret: Uint8Array | null, accountId: string | null): string | null {
  if (!secret || secret.length < 32 || !accountId || !UUID.test(accountId)) return null;
  const named = PERSISTED.accountFolderLabel + accountId.toLowerCase();
  return createHmac("sha256", secret).update(named).digest("hex").slice(0, 32);
}

export function validKey(key: unknown): key is string {
  return key === LOCAL || isAccountKey(key);
}

export function isAccountKey(key: unknown): key is string {
  return typeof key === "string" && ACCOUNT_KEY.test(key);
}

export function readIndex(root: string): AccountsIndexRead {
  let text: string;
  try {
    text = readFileSync(join(root, INDEX), "utf8");
  } catch (error) {
    const nothing = { current: null, migrated: false };
    return errorCode(error) === "ENOENT" ? nothing : { ...nothing, unreadable: true };
  }
  const stored = parseRecord(text) ?? {};
  const current = validKey(stored["current"]) ? stored["current"] : null;
  const migrated = stored["migrated"] === true;
  const owedTo = [stored["owedTo"], current].find(isAccountKey);
  return { current, migrated, ...(owedTo && !migrated ? { owedTo } : {}) };
}

/** Throws on a disk error, leaving the old index intact. */
export function writeIndex(root: string, { current, migrated, owedTo }: AccountsIndex): void {
  privateFolder(root);
  const index = {
    current: validKey(current) ? current : null,
    migrated: migrated === true,
    ...(migrated !== true && isAccountKey(owedTo) ? { owedTo } : {}),
  };
  writeFileAtomicSync(join(root, INDEX), JSON.stringify(index));
}

export function dirOf(root: string, key: string): string | null {
  return validKey(key) ? privateFolder(join(root, key)) : null;
}

export function wipe(root: string, key: string): boolean {
  if (!validKey(key)) return false;
  rmSync(join(root, key), { recursive: true, force: true });
  return true;
}

function privateFolder(path: string): string {
  mkdirSync(path, { recursive: true, mode: 0o700 });
  try {
    chmodSync(path, 0o700);
  } catch {
    // some file systems have no modes
  }
  return path;
}
