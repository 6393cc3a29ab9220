/**
 * NAME     session-store: the file that stores the refresh token
 * PURPOSE  The token is stored sealed by the operating system, or not at all.
 * SCOPE    createSessionStore, for the account session.
 * NOTES    `load` never throws: it returns null for a damaged, foreign or currently unreadable file.
 */
import { chmodSync, existsSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { REFRESH_TOKEN_PREFIX } from "#main/services/gateway/wire.ts";
import { attempt } from "#main/shared/errors.ts";
import { parseRecord } from "#main/shared/values.ts";
import { discardFileSync, writeFileAtomicSync } from "#main/shared/files.ts";
import type { SecureStore } from "#main/shell/contract.ts";

const REFRESH = new RegExp(`^${REFRESH_TOKEN_PREFIX}[A-Za-z0-9_-]{43}$`);

export interface KeptSession {
  refreshToken: string;
  email: string | null;
}

export interface SessionStore {
  load(): KeptSession | null;
  /** True if there is a file, whether or not it can be read. */
  exists(): boolean;
  /** Returns false, writing nothing, when sealing is unavailable. Throws on a malformed token or a disk error. */
  save(session: KeptSession): boolean;
  clear(): void;
}

export function createSessionStore(file: string, secureStore: SecureStore): SessionStore {
  const canSeal = () => attempt(() => secureStore.isEncryptionAvailable()) === true;
  return {
    load() {
      try {
        const sealed = readFileSync(file); // Read first: touching the keychain may show a system prompt.
        if (!canSeal()) return null;
        const { refreshToken, email } = parseRecord(secureStore.decryptString(sealed)) ?? {};
        if (typeof refreshToken !== "string" || !REFRESH.test(refreshToken)) return null;
        return { refreshToken, email: typeof email === "string" ? email : null };
      } catch {
        return null;
      }
    },
    exists: () => existsSync(file),
    save({ refreshToken, email }) {
      if (!REFRESH.test(refreshToken)) throw new Error("session-store: not a refresh token");
      if (!canSeal()) return false;
      writeFileAtomicSync(file, secureStore.encryptString(JSON.stringify({ refreshToken, email })));
      attempt(() => chmodSync(file, 0o600));
      return true;
    },
    clear() {
      attempt(() => discardFileSync(file)); // a leftover file would sign the user in again at the next start
      // Temporary files left by a crash contain a token too.
      attempt(() => {
        const folder = dirname(file);
        for (const name of readdirSync(folder)) {
          const isOurs = name.startsWith(`${basename(file)}.`) && name.endsWith(".tmp");
          if (isOurs) rmSync(join(folder, name), { force: true });
        }
      });
    },
  };
}
