/**
 * NAME     store: everything that video editing keeps between launches
 */
import { join } from "node:path";
import type { SecureStore } from "#main/shell/contract.ts";
import { createAccountRunStore, createAccountStyleStore, type RunStore } from "./account-stores.ts";
import {
  createFileStore,
  type FileStore,
  RECORD_MAX_AGE_MS,
  type RecordStore,
} from "./file-store.ts";
import { createVersionStore, type VersionStore } from "./version-store.ts";

export interface JobStores {
  /** One folder for all accounts: the engine's sealed state opens only for its own. */
  records: FileStore;
  styles: RecordStore;
  runs: RunStore;
  versions: VersionStore;
}

export interface JobStoresOptions {
  userData: string;
  secureStore: SecureStore;
  accountDir: () => string | null;
  movesLegacyStyles: () => boolean;
  now: () => number;
}

/**
 * Building the stores touches no file. Folders are made at the first save, and old records go at
 * the first list.
 */
export function createJobStores(options: JobStoresOptions): JobStores {
  // What is left in `account` is the seal, the clock and the account folder, which the stores
  // below share.
  const { userData, movesLegacyStyles, ...account } = options;
  // Records, runs and versions age out after 30 days. The styles get `account` without an age, so
  // their prune returns 0 and a learned style stays until it is removed.
  const aging = { ...account, maxAgeMs: RECORD_MAX_AGE_MS };
  return {
    records: createFileStore(join(userData, "jobs/records"), aging),
    styles: createAccountStyleStore({
      ...account,
      legacyDir: join(userData, "jobs/styles"),
      movesLegacy: movesLegacyStyles,
    }),
    runs: createAccountRunStore({ ...aging, legacyDir: join(userData, "editing/runs") }),
    versions: createVersionStore(aging),
  };
}
