/**
 * NAME     recap-store: reads and writes one file sealed by the operating system's secure store
 * PURPOSE  Meeting notes are sealed or not written at all, and a failed write keeps the previous version.
 * SCOPE    Exports createRecapStore, for session-files.ts and sessions.ts. Nothing here throws.
 */
import { readFileSync, renameSync, rmSync } from "node:fs";
import { attempt } from "#main/shared/errors.ts";
import { writeFileAtomicSync } from "#main/shared/files.ts";
import type { SecureStore } from "#main/shell/contract.ts";

/** The secure store's sealed bytes begin with this. */
const VERSION_MARK = /^v1\d/;

export interface RecapStore {
  /** An empty text removes the file. Returns false if nothing could be written. */
  writeRecap(path: string, text: string): boolean;
  /** Returns "" for a file that is missing or does not unseal. */
  readRecap(path: string): string;
  /** Also accepts an older build's plain text, and seals it on the spot. */
  readMigrating(path: string): string;
  /** Renames a file that does not unseal. Returns false for one that may unseal later. */
  setAside(path: string): boolean;
}

export function createRecapStore(secureStore: SecureStore): RecapStore {
  const canSeal = () => attempt(() => secureStore.isEncryptionAvailable()) === true;
  const readBytes = (path: string) => attempt(() => readFileSync(path)) ?? Buffer.alloc(0);
  const unseal = (bytes: Buffer) =>
    bytes.length > 0 && canSeal() ? attempt(() => secureStore.decryptString(bytes)) : undefined;

  function writeRecap(path: string, text: string): boolean {
    if (text !== "" && !canSeal()) return false;
    const written = attempt(() => {
      if (text === "") rmSync(path, { force: true });
      else writeFileAtomicSync(path, secureStore.encryptString(text));
      return true;
    });
    return written ?? false;
  }

  function readMigrating(path: string): string {
    const bytes = readBytes(path);
    const unsealed = unseal(bytes);
    if (unsealed !== undefined) return unsealed;
    if (VERSION_MARK.test(bytes.toString("latin1", 0, 3))) return "";
    const plain = attempt(() => new TextDecoder("utf-8", { fatal: true }).decode(bytes));
    if (!plain || plain.includes("\0")) return "";
    writeRecap(path, plain);
    return plain;
  }

  function setAside(path: string): boolean {
    if (!canSeal()) return false;
    const isMoved = attempt(() => {
      renameSync(path, `${path}.corrupt-${Date.now()}`);
      return true;
    });
    return isMoved ?? false;
  }

  return {
    writeRecap,
    readRecap: (path) => unseal(readBytes(path)) ?? "",
    readMigrating,
    setAside,
  };
}
