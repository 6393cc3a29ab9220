/**
 * NAME     file-store: keeps small records, one sealed file each
 * PURPOSE  A record holds the user's recordings and words, and what was paid for. It is read whole or
 *          not at all, and never stands in plain text.
 * SCOPE    createFileStore for the job, style, run and version stores; createMemoryStore without a disk
 * NOTES    Files of an earlier build can be plain. They are sealed when they are first read.
 */
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "#main/shared/errors.ts";
import { namesIn, readTextIfExists, writeFileAtomicSync } from "#main/shared/files.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { SecureStore } from "#main/shell/contract.ts";

const MAX_BYTES = 8 * 1024 * 1024;
export const RECORD_MAX_AGE_MS = 30 * 24 * 60 * 60 * 1000;
/** The only ids that become file names. */
export const JOB_ID = /^[\w-]{1,64}$/;
const KEPT = /^([\w-]{1,64})\.(?:json|enc)$/;
/** With what a failed write or read left behind. */
const AGING = /^[\w-]{1,64}\.(?:json|enc)(?:\.corrupt-\d+|\.[0-9a-f]{12}\.tmp)?$/;

export interface RecordStore {
  /** Null when there is no record, or when it can't be opened. */
  load(id: string): Promise<UnknownRecord | null>;
  save(id: string, record: object): Promise<void>;
  list(): Promise<string[]>;
  remove(id: string): Promise<void>;
}

export interface FileStoreOptions {
  secureStore: SecureStore;
  now: () => number;
  /** Records that were not touched for this long go at the first `list`. */
  maxAgeMs?: number;
}

export interface FileStore extends RecordStore {
  /** Returns how many files went. */
  prune(): number;
}

function checked(id: string): string {
  if (!JOB_ID.test(id)) throw new RangeError("bad job id");
  return id;
}

function textOf(record: object): string {
  const text = JSON.stringify(record);
  if (Buffer.byteLength(text) > MAX_BYTES) throw new RangeError("checkpoint too large");
  return text;
}

export function createFileStore(
  dir: string,
  { secureStore, now, maxAgeMs }: FileStoreOptions,
): FileStore {
  const sealed = (id: string) => join(dir, `${checked(id)}.enc`);
  const plain = (id: string) => join(dir, `${checked(id)}.json`);
  const canSeal = () => attempt(() => secureStore.isEncryptionAvailable()) === true;
  let isPruned = false;
  return { load, save, list, remove, prune };

  async function save(id: string, record: object): Promise<void> {
    const file = sealed(id);
    const text = textOf(record);
    if (!canSeal()) throw new Error("the secure store cannot seal the job record");
    mkdirSync(dir, { recursive: true, mode: 0o700 });
    writeFileAtomicSync(file, secureStore.encryptString(text));
    rmSync(plain(id), { force: true });
  }

  async function load(id: string): Promise<UnknownRecord | null> {
    const file = sealed(id);
    if (existsSync(file)) {
      if (!canSeal()) return null; // the plain file may be older
      const bytes = readFileSync(file);
      const record = parsed(() => secureStore.decryptString(bytes));
      if (record) rmSync(plain(id), { force: true });
      else setAside(file);
      return record;
    }
    const text = readTextIfExists(plain(id));
    if (text === null) return null;
    const record = parsed(() => text);
    if (!record) setAside(plain(id));
    else if (canSeal()) await save(id, record).catch(() => {}); // it is sealed at the next read
    return record;
  }

  function setAside(file: string): void {
    renameSync(file, `${file}.corrupt-${now()}`);
  }

  async function list(): Promise<string[]> {
    if (!isPruned) prune();
    const ids = namesIn(dir).flatMap((name) => KEPT.exec(name)?.[1] ?? []);
    return [...new Set(ids)].toSorted();
  }

  async function remove(id: string): Promise<void> {
    for (const file of [sealed(id), plain(id)]) rmSync(file, { force: true });
  }

  function prune(): number {
    isPruned = true;
    if (!maxAgeMs) return 0;
    const old = namesIn(dir).filter(
      (name) => AGING.test(name) && now() - (changedAt(join(dir, name)) ?? Infinity) > maxAgeMs,
    );
    for (const name of old) attempt(() => rmSync(join(dir, name), { force: true }));
    return old.length;
  }
}

function parsed(read: () => string): UnknownRecord | null {
  try {
    const record: unknown = JSON.parse(read());
    return isRecord(record) ? record : null;
  } catch {
    return null;
  }
}

/** Null for a file that has gone. */
export function changedAt(path: string): number | null {
  return statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? null;
}

export function createMemoryStore(): RecordStore {
  const records = new Map<string, string>();
  return {
    load: async (id) => JSON.parse(records.get(checked(id)) ?? "null") as UnknownRecord | null,
    save: async (id, record) => void records.set(checked(id), textOf(record)),
    list: async () => [...records.keys()].toSorted(),
    remove: async (id) => void records.delete(checked(id)),
  };
}
