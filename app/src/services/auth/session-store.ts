/**
 * NAME     session-store: the one file that keeps somebody signed in
 * PURPOSE  the refresh token lies on the disk sealed by the operating system, or not at all
 * SCOPE    createSessionStore, for the account session
 * NOTES    a file that is broken, foreign or cannot be opened now is no session; it is never an error
 */
import { chmodSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { REFRESH_TOKEN_PREFIX } from "#main/services/gateway/wire.ts";
import { attempt } from "#main/shared/errors.ts";
import { parseRecord } from "#main/shared/values.ts";
import { writeFileAtomicSync } from "#main/shared/files.ts";
import type { SecureStore } from "#main/shell/contract.ts";

const REFRESH = new RegExp(`^${REFRESH_TOKEN_PREFIX}[A-Za-z0-9_-]{43}$`);

export interface KeptSession {
  refreshToken: string;
  email: string | null;
}

export interface SessionStore {
  load(): KeptSession | null;
  /** False when this computer cannot seal: nothing is written. Throws on a malformed token and on what the disk said. */
  save(session: KeptSession): boolean;
  clear(): void;
}

export function createSessionStore(file: string, secureStore: SecureStore): SessionStore {
  const canSeal = () => attempt(() => secureStore.isEncryptionAvailable()) === true;
  return {
    load() {
      try {
        const sealed = readFileSync(file); // first: asking the keychain may raise its box
        if (!canSeal()) return null;
        const { refreshToken, email } = parseRecord(secureStore.decryptString(sealed)) ?? {};
        if (typeof refreshToken !== "string" || !REFRESH.test(refreshToken)) return null;
        return { refreshToken, email: typeof email === "string" ? email : null };
      } catch {
        return null;
      }
    },
    save({ refreshToken, email }) {
      if (!REFRESH.test(refreshToken)) throw new Error("session-store: not a refresh token");
      if (!canSeal()) return false;
      writeFileAtomicSync(file, secureStore.encryptString(JSON.stringify({ refreshToken, email })));
      attempt(() => chmodSync(file, 0o600));
      return true;
    },
    clear() {
      attempt(() => rmSync(file, { force: true }));
      // what a kill left half written holds a token, too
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
