/**
 * NAME     namespaces: one folder for each account on this computer, and which of them is in use
 * PURPOSE  two people who share a computer never read or write each other's things
 * SCOPE    keyFor, validKey, dirOf, wipe, readIndex, writeIndex; `root` is always the `accounts` folder
 * NOTES    a folder is named by a keyed hash, so the disk does not tell who has an account. Signed out is `local`.
 */
import { createHmac } from "node:crypto";
import { chmodSync, mkdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { errorCode } from "#main/shared/errors.ts";
import { PERSISTED } from "#main/shared/persisted-constants.ts";
import { parseRecord } from "#main/shared/values.ts";
import { writeFileAtomicSync } from "#main/shared/files.ts";

/** In the user data folder. */
export const ACCOUNTS = "accounts";
export const LOCAL = "local";
const INDEX = "index.json";
const ACCOUNT_KEY = /^[0-9a-f]{32}$/;
const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i;

export interface AccountsIndex {
  current: string | null;
  /** What was saved before there were account folders has found its account. */
  migrated: boolean;
  /** The one account that is still owed it. */
  owedTo?: string;
}

export interface AccountsIndexRead extends AccountsIndex {
  /** It is there but cannot be read now: decide nothing from this answer. */
  unreadable?: true;
}

/** null for a secret or an id that names no folder. */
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

/** Throws what the disk said; the old index then stands. */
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
