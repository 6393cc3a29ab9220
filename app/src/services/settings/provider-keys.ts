/**
 * NAME     provider-keys: the developer's own model and voice API keys
 * PURPOSE  The keys are sealed by the operating system and never enter the settings file or reach a page.
 * SCOPE    createProviderKeys, used by the settings store in development runs only.
 * NOTES    Keys that cannot be saved stay in memory. A failed read is never cached or saved over.
 */
import { readFileSync, renameSync } from "node:fs";
import { defaultSealer } from "#main/services/security/vault.ts";
import { errorCode, errorMessage } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { isRecord, parseRecord } from "#main/shared/values.ts";
import { writeFileAtomicSync } from "#main/shared/files.ts";
import type { SecureStore } from "#main/shell/contract.ts";

const log = createLog("app");

/** Vendors that are no longer supported. Their keys are removed from the file. */
const RETIRED_KEYS = ["deepgram", "elevenlabs"];

export type KeysSaveError = "no-secure-storage" | "write-failed";

export interface ProviderKeys {
  /** Only those that are set. */
  all(): Record<string, string>;
  /** False until the file has been read successfully. */
  known(): boolean;
  /** null removes a key. An empty string, as from an untouched field, leaves it unchanged. */
  change(patch: unknown): KeysSaveError | null;
}

export function createProviderKeys(o: {
  file: string;
  secureStore: SecureStore;
  now(): number;
}): ProviderKeys {
  const sealer = defaultSealer(o.secureStore);
  let onDisk: Map<string, string> | null = null;
  /** What could not be saved yet; null for a removed key. */
  const unsaved = new Map<string, string | null>();

  function loadKeys(): Map<string, string> {
    if (onDisk || !sealer.available()) return onDisk ?? new Map();
    const found = read();
    if (typeof found === "string") return new Map(); // not cached: the next call reads again
    onDisk = found;
    const retired = RETIRED_KEYS.filter((name) => found.delete(name));
    if (retired.length > 0) saveKeys();
    return onDisk;
  }

  function withUnsaved(stored: ReadonlyMap<string, string>): Map<string, string> {
    const keys = new Map(stored);
    for (const [provider, key] of unsaved) {
      if (key === null) keys.delete(provider);
      else keys.set(provider, key);
    }
    return keys;
  }

  function read(): Map<string, string> | "unreadable" | "broken" {
    let sealed: Buffer;
    try {
      sealed = readFileSync(o.file);
    } catch (error) {
      return errorCode(error) === "ENOENT" ? new Map() : "unreadable";
    }
    try {
      const keys = parseRecord(sealer.open(sealed));
      if (!keys) return "broken";
      return new Map(Object.entries(keys).filter(isKey));
    } catch {
      return "broken";
    }
  }

  function saveKeys(): KeysSaveError | null {
    if (!sealer.available()) {
      log.warn("OS secure storage unavailable. API keys not persisted this session.");
      return "no-secure-storage";
    }
    try {
      const found = read();
      if (found === "unreadable") throw new Error("the keys file could not be read");
      const keys = withUnsaved(found === "broken" ? (onDisk ?? new Map()) : found);
      for (const name of RETIRED_KEYS) keys.delete(name);
      // A file that does not decrypt may do so later, so move it aside instead of overwriting it.
      if (found === "broken") renameSync(o.file, `${o.file}.corrupt-${o.now()}`);
      writeFileAtomicSync(o.file, sealer.seal(JSON.stringify(Object.fromEntries(keys))));
      onDisk = keys;
      unsaved.clear();
      return null;
    } catch (error) {
      log.warn(`failed to persist keys ${errorMessage(error)}`);
      return "write-failed";
    }
  }

  return {
    all: () => Object.fromEntries(withUnsaved(loadKeys())),
    known: () => onDisk !== null,
    change(patch) {
      for (const [provider, key] of Object.entries(isRecord(patch) ? patch : {})) {
        if (RETIRED_KEYS.includes(provider)) continue;
        if (key === null || (typeof key === "string" && key)) unsaved.set(provider, key);
      }
      return saveKeys();
    },
  };
}

function isKey(entry: [string, unknown]): entry is [string, string] {
  return typeof entry[1] === "string" && entry[1] !== "";
}
