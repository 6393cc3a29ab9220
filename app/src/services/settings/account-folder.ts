/**
 * NAME     account-folder: selects the signed-in account's data folder
 * PURPOSE  While the folder cannot be determined, the account's data is neither read nor uploaded.
 * SCOPE    createAccountFolder, for the composition root's sign-in and sign-out.
 * NOTES    A pause does not sign the user out.
 */
import { randomBytes } from "node:crypto";
import type { OttervaleVault, VaultRefusal } from "#main/services/security/vault.ts";
import { keyFor } from "./namespaces.ts";
import type { WholeSettingsStore } from "./store.ts";

/** The only vault entry that the app creates on its own. */
export const SECRET_KEY = "accountNamespaceSecret";

/** "folder-refused" may clear during this run. Other reasons come from the vault and persist. */
export type PauseReason = "folder-refused" | VaultRefusal;

export interface AccountFolderDeps {
  vault: Pick<OttervaleVault, "get" | "put">;
  /** Returns null while signed out or when no token is available. */
  accountId(): string | null | Promise<string | null>;
  settings: Pick<WholeSettingsStore, "useAccountNamespace" | "currentAccountNamespace">;
}

export interface AccountFolder {
  secret(): { ok: true; secret: Buffer } | { ok: false; reason: VaultRefusal };
  /** Makes the account's folder current; false when it is paused instead. */
  sync(): Promise<boolean>;
  inOwnFolder(): boolean;
  paused(): PauseReason | null;
  /** At sign-out, before the settings move to the signed-out folder. */
  forget(): void;
}

export function createAccountFolder(deps: AccountFolderDeps): AccountFolder {
  let key: string | null = null;
  let pause: PauseReason | null = null;
  /** Increases at every sign-out, so that a result for the previous account is dropped. */
  let account = 0;
  /** A secret that is not saved yet. A folder named with it could not be found after a restart. */
  let unsaved: string | null = null;

  function secret(): ReturnType<AccountFolder["secret"]> {
    const held = unsaved === null ? deps.vault.get(SECRET_KEY) : null;
    if (held?.ok) {
      // A malformed secret cannot have named a folder. A valid one must be kept, or every folder name would change.
      const usable = /^[0-9a-f]{64}$/.test(held.value);
      return usable
        ? { ok: true, secret: Buffer.from(held.value, "hex") }
        : { ok: false, reason: "auth-failed" };
    }
    if (held && held.reason !== "not-found") return held;
    unsaved ??= randomBytes(32).toString("hex");
    const put = deps.vault.put(SECRET_KEY, unsaved);
    if (!put.ok) return put;
    const made = Buffer.from(unsaved, "hex");
    unsaved = null;
    return { ok: true, secret: made };
  }

  function pauseFor(reason: PauseReason): false {
    key = null;
    pause = reason;
    return false;
  }

  return {
    secret,
    async sync() {
      const asked = account;
      const id = await deps.accountId();
      if (asked !== account) return false;
      // Without a network, a folder that is open stays open.
      if (!id) return key !== null || pauseFor("folder-refused");
      const named = secret();
      if (!named.ok) return pauseFor(mayPass(named.reason) ? "folder-refused" : named.reason);
      const folder = keyFor(named.secret, id);
      if (!folder || !uses(deps.settings, folder)) return pauseFor("folder-refused");
      key = folder;
      pause = null;
      return true;
    },
    inOwnFolder: () => key !== null && deps.settings.currentAccountNamespace() === key,
    paused: () => pause,
    forget() {
      account += 1;
      key = null;
      pause = null;
    },
  };
}

function mayPass(reason: VaultRefusal): boolean {
  return (
    reason === "machine-id-unavailable" ||
    reason === "pepper-unavailable" ||
    /^(read|write)-failed/.test(reason)
  );
}

function uses(settings: AccountFolderDeps["settings"], key: string): boolean {
  try {
    return settings.useAccountNamespace(key);
  } catch {
    return false; // the index could not be written
  }
}
