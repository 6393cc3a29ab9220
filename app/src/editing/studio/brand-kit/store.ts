/**
 * NAME     store: the signed-in account's brand kit on disk
 * SCOPE    createBrandKitStore. Signing out leaves the kit in place.
 */
import { rmSync } from "node:fs";
import { errorMessage } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { type AccountFileDeps, createAccountFile, type FileRefusal } from "../account-file.ts";
import { type BrandKit, checkBrandKit, emptyKit } from "./check.ts";

const log = createLog("studio");

/**
 * There is a kit to use in each case, empty if need be. A damaged file still counts as found, and
 * one that couldn't be read doesn't.
 */
export interface ReadKit {
  kit: BrandKit;
  found: boolean;
  /** What was wrong, for the user. */
  problem?: string;
}

export interface BrandKitStore {
  /** False while no account is signed in. */
  hasAccount(): boolean;
  read(): ReadKit;
  /** Saves a kit only when every field is good. */
  write(
    input: unknown,
  ):
    | { ok: true; kit: BrandKit; file: string }
    | { ok: false; why: "bad-kit"; errors: string[] }
    | { ok: false; why: FileRefusal };
  clear(): { ok: true } | { ok: false; why: FileRefusal };
}

export function createBrandKitStore(deps: AccountFileDeps): BrandKitStore {
  const kitFile = createAccountFile("brand-kit.json", deps);
  return {
    hasAccount: () => kitFile.path() !== null,
    read() {
      const stored = kitFile.read();
      switch (stored.state) {
        case "missing":
          return { kit: emptyKit(), found: false };
        case "unreadable":
          return { kit: emptyKit(), found: false, problem: "the brand kit could not be read" };
        case "damaged":
          return { kit: emptyKit(), found: true, problem: "the saved brand kit is damaged" };
        case "read": {
          // The check picks out the fields it knows, so the savedAt stamp that write adds never
          // gets into the kit.
          const { kit, errors } = checkBrandKit(stored.record);
          // Only the first error reaches the user, though each bad field was left out.
          const [first] = errors;
          if (first === undefined) return { kit, found: true };
          const problem = `parts of the saved brand kit were left out: ${first}`;
          return { kit, found: true, problem };
        }
      }
    },
    write(input) {
      // Stricter than read: here a single bad field refuses the whole kit, and nothing is written.
      const { ok, kit, errors } = checkBrandKit(input);
      if (!ok) return { ok: false, why: "bad-kit", errors };
      const savedAt = new Date(deps.now()).toISOString();
      // The checked kit is saved, not the input, so unknown keys are dropped and colours are in
      // upper case on disk.
      const saved = kitFile.write(`${JSON.stringify({ ...kit, savedAt }, null, 2)}\n`);
      return saved.ok ? { ...saved, kit } : saved;
    },
    clear() {
      const file = kitFile.path();
      // Without an account there is no path, and so nothing to remove.
      if (!file) return { ok: false, why: "no-account" };
      try {
        // With "force", a file that isn't there is no error, so clearing twice succeeds both
        // times.
        rmSync(file, { force: true });
        return { ok: true };
      } catch (error) {
        log.warn("the brand kit was not removed:", errorMessage(error));
        return { ok: false, why: "unwritable" };
      }
    },
  };
}
