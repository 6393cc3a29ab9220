/**
 * NAME     secure-store: Electron's `safeStorage` in the development shell
 * PURPOSE  Encrypts with a key kept in the data folder, in place of the system's keychain.
 * SCOPE    Exports createSecureStore.
 */
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import type { SecureStore } from "#main/shell/contract.ts";

const MARK = Buffer.from("v10");
const NONCE = 12;
const TAG = 16;

export function createSecureStore(keyFile: string): SecureStore {
  let key: Buffer | null = null;
  const theKey = () => (key ??= readOrMake(keyFile));
  return {
    isEncryptionAvailable: () => true,
    encryptString(text) {
      const nonce = randomBytes(NONCE);
      const cipher = createCipheriv("aes-256-gcm", theKey(), nonce);
      const sealed = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
      return Buffer.concat([MARK, nonce, cipher.getAuthTag(), sealed]);
    },
    decryptString(bytes) {
      const body = bytes.subarray(MARK.length);
      if (!bytes.subarray(0, MARK.length).equals(MARK) || body.length < NONCE + TAG)
        throw new Error("Error while decrypting the ciphertext provided to safeStorage.");
      const open = createDecipheriv("aes-256-gcm", theKey(), body.subarray(0, NONCE));
      open.setAuthTag(body.subarray(NONCE, NONCE + TAG));
      return Buffer.concat([open.update(body.subarray(NONCE + TAG)), open.final()]).toString();
    },
  };
}

function readOrMake(file: string): Buffer {
  try {
    return readFileSync(file);
  } catch {
    const made = randomBytes(32);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, made, { mode: 0o600, flag: "wx" });
    return made;
  }
}
