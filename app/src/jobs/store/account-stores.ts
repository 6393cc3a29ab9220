/**
 * NAME     account-stores: the signed-in account's edit styles and runs
 * PURPOSE  One account's edits are never listed, opened or carried on in another.
 * NOTES    The account is read at every call. Before there were accounts, one folder served all:
 *          its styles move to the first account that opens them, its runs to none.
 */
import { existsSync, mkdirSync, renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "#main/shared/errors.ts";
import { namesIn } from "#main/shared/files.ts";
import {
  createFileStore,
  type FileStore,
  type FileStoreOptions,
  type RecordStore,
} from "./file-store.ts";

const OWN_FILE = /^[\w-]{1,64}\.(?:json|enc)$/;
const SET_ASIDE = /^[\w-]{1,64}\.(?:json|enc)\.corrupt-\d+$/;

export interface AccountStoreOptions extends FileStoreOptions {
  /** The shared folder of earlier builds. */
  legacyDir: string;
  /** Null while nobody is signed in. */
  accountDir: () => string | null;
}

interface InAccount {
  dir: () => string;
  /** The store of the account in use now. */
  here: () => FileStore;
}

function inAccount(path: string, options: AccountStoreOptions): InAccount {
  const stores = new Map<string, FileStore>();
  const dir = () => {
    const account = attempt(options.accountDir);
    return account ? join(account, path) : options.legacyDir;
  };
  return {
    dir,
    here: () => {
      const folder = dir();
      const store = stores.get(folder) ?? createFileStore(folder, options);
      stores.set(folder, store);
      return store;
    },
  };
}

export interface StyleStoreOptions extends AccountStoreOptions {
  /** True while a signed-in account may take over the shared styles. */
  movesLegacy: () => boolean;
}

export function createAccountStyleStore(options: StyleStoreOptions): RecordStore {
  const { dir, here } = inAccount("jobs/styles", options);
  const ready = () => {
    if (dir() !== options.legacyDir && options.movesLegacy()) moveStyles(options.legacyDir, dir());
    return here();
  };
  return {
    load: (id) => ready().load(id),
    save: (id, record) => ready().save(id, record),
    list: () => ready().list(),
    remove: (id) => ready().remove(id),
  };
}

function moveStyles(from: string, to: string): void {
  const files = namesIn(from).filter((name) => OWN_FILE.test(name));
  if (files.length === 0) return;
  mkdirSync(to, { recursive: true, mode: 0o700 });
  for (const name of files) {
    attempt(() => {
      // A file that is there already was moved before an interruption.
      if (existsSync(join(to, name))) rmSync(join(from, name));
      else renameSync(join(from, name), join(to, name));
    });
  }
  if (!namesIn(from).some((name) => OWN_FILE.test(name)))
    rmSync(from, { recursive: true, force: true });
}

export interface RunStore extends RecordStore {
  /** A run is saved back where it was made, even after another account has signed in. */
  here: () => FileStore;
  /** Runs that nobody can claim are still there. */
  legacyPending(): boolean;
  /** Runs that didn't open are still there, under another name. */
  hasSetAside(): boolean;
}

export function createAccountRunStore(options: AccountStoreOptions): RunStore {
  const { dir, here } = inAccount("editing/runs", options);
  return {
    load: (id) => here().load(id),
    save: (id, record) => here().save(id, record),
    list: () => here().list(),
    remove: (id) => here().remove(id),
    here,
    legacyPending: () =>
      dir() !== options.legacyDir && namesIn(options.legacyDir).some((name) => OWN_FILE.test(name)),
    hasSetAside: () => namesIn(dir()).some((name) => SET_ASIDE.test(name)),
  };
}
