/**
 * NAME     version-store: keeps each delivered version of an edit for Undo
 * PURPOSE  Undo shows an earlier version without the engine and without cost.
 * NOTES    A version copied from another account's folder doesn't open.
 */
import { basename, isAbsolute, join } from "node:path";
import { attempt } from "#main/shared/errors.ts";
import { isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { createFileStore, type FileStore, type FileStoreOptions } from "./file-store.ts";

export const VERSIONS_KEPT = 20;
/**
 * 58 characters, "-v" and 4 digits make 64, the longest id that the file store takes. The last
 * "-v" splits the id: "a-v1-v2" is version 2 of job "a-v1".
 */
const VERSION_KEY = /^([\w-]{1,58})-v(\d{1,4})$/;

export interface VersionStoreOptions extends FileStoreOptions {
  accountDir: () => string | null;
  keep?: number;
}

export interface VersionStore {
  /** The current account folder's name. */
  account(): string | null;
  save(jobId: string, version: number, timeline: unknown): Promise<void>;
  load(jobId: string, version: number): Promise<UnknownRecord | null>;
  /** The lowest first. */
  list(jobId: string): Promise<number[]>;
  jobs(): Promise<string[]>;
  /** Returns how many versions went. */
  remove(jobId: string): Promise<number>;
}

export function createVersionStore(options: VersionStoreOptions): VersionStore {
  const { keep = VERSIONS_KEPT, now } = options;
  const stores = new Map<string, FileStore>();

  // Asks for the account at each call, and keeps one store per account folder so that each prunes
  // only once. Null when signed out or when the folder's path is relative.
  function current(): { account: string; store: FileStore } | null {
    const dir = attempt(options.accountDir);
    if (!dir || !isAbsolute(dir)) return null;
    const store = stores.get(dir) ?? createFileStore(join(dir, "jobs/versions"), options);
    stores.set(dir, store);
    return { account: basename(dir), store };
  }

  async function keysIn(
    store: FileStore | undefined,
  ): Promise<{ id: string; job: string; n: number }[]> {
    const ids = (await store?.list()) ?? [];
    return ids.flatMap((id) => {
      const [, job, n] = VERSION_KEY.exec(id) ?? [];
      return job ? [{ id, job, n: Number(n) }] : [];
    });
  }

  // The store sorts ids as text, which puts v10 before v2, so the order is made again by number.
  const versionsOf = async (store: FileStore | undefined, jobId: string) =>
    (await keysIn(store)).filter(({ job }) => job === jobId).toSorted((a, b) => a.n - b.n);

  return {
    account: () => current()?.account ?? null,
    async save(jobId, n, timeline) {
      // Read once, so that the write and the clean-up stay in one account even if another signs in
      // between them.
      const here = current();
      if (!here) throw new Error("no account folder to keep the version in");
      if (!isTimeline(timeline)) throw new TypeError("a version is a timeline");
      const { account, store } = here;
      // The account, job and number go under the seal as well, for load to compare with what was
      // asked.
      await store.save(keyOf(jobId, n), { v: 1, account, jobId, n, at: now(), timeline });
      const kept = await versionsOf(store, jobId);
      // Drops the lowest numbers, whatever their age: 21 kept means one goes. Without the max, 15
      // kept would give slice(0, -5) and lose 10.
      for (const { id } of kept.slice(0, Math.max(0, kept.length - keep))) await store.remove(id);
    },
    async load(jobId, n) {
      const here = current();
      // Signed out, keyOf isn't reached and the answer is null. Otherwise a bad number throws,
      // while a failed read counts as no version.
      const record = await here?.store.load(keyOf(jobId, n)).catch(() => null);
      if (
        !here ||
        record?.["v"] !== 1 ||
        !isNumber(record["at"]) ||
        !isTimeline(record["timeline"])
      )
        return null;
      // A sealed file can be copied or renamed, so the name it was found under proves nothing.
      const isOwn =
        record["account"] === here.account && record["jobId"] === jobId && record["n"] === n;
      return isOwn ? record["timeline"] : null;
    },
    list: async (jobId) => (await versionsOf(current()?.store, jobId)).map(({ n }) => n),
    jobs: async () =>
      [...new Set((await keysIn(current()?.store)).map(({ job }) => job))].toSorted(),
    async remove(jobId) {
      const store = current()?.store;
      const kept = await versionsOf(store, jobId);
      for (const { id } of kept) await store?.remove(id);
      return kept.length;
    },
  };
}

/**
 * Throws for a number that the pattern couldn't read back, such as 10000 with its five digits, so
 * that each saved version can be listed again.
 */
function keyOf(jobId: string, n: number): string {
  const id = `${jobId}-v${n}`;
  if (!Number.isInteger(n) || !VERSION_KEY.test(id)) throw new RangeError("bad version");
  return id;
}

/** A job's sealed state is never kept as a version. */
const isTimeline = (timeline: unknown): timeline is UnknownRecord =>
  isRecord(timeline) && isRecord(timeline["spec"]) && !("state" in timeline);
