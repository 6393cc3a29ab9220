/**
 * NAME     vault: named secrets, encrypted at rest and bound to this computer
 * PURPOSE  Tokens, macros and the account folder secret are useless on another machine.
 * SCOPE    OttervaleVault (one per process), defaultSealer.
 * NOTES    Returns result records and never throws. Each value has its own data key, wrapped by the vault key.
 *          Failures are not cached: the next call tries again.
 */
import { randomBytes } from "node:crypto";
import { readFileSync, renameSync } from "node:fs";
import { dirname, join } from "node:path";
import { attempt, errorCode, errorMessage } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import { isRecord, parseRecord } from "#main/shared/values.ts";
import { writeFileAtomicSync } from "#main/shared/files.ts";
import type { SecureStore } from "#main/shell/contract.ts";
import { decrypt, encrypt } from "./aes-gcm.ts";
import { scrubBuffer } from "./scrub-buffer.ts";
import {
  computeKEK,
  generateInstallSalt,
  PEPPER,
  PEPPER_BYTES,
  type KeyRefusal,
  type KeySource,
} from "./vault-key.ts";

export const VAULT_FILE = "vault.json";
/**
 * Lies in the same folder as the vault file.
 */
export const PEPPER_FILE = "vault-pepper.bin";
/**
 * readVault accepts exactly this number. A file with another one is refused and stays as it is.
 */
export const VAULT_VERSION = 1;

/** The operating system's store, bound to its user. */
export interface Sealer {
  /**
   * Ask this before open: readPepper takes an exception from open as a locked pepper, which is a
   * lasting verdict.
   */
  available(): boolean;
  seal(text: string): Buffer;
  open(sealed: Buffer): string;
}

export function defaultSealer(store: SecureStore): Sealer {
  return {
    // No answer counts as unavailable. That leads to "pepper-unavailable", a reason to wait, and
    // not to "pepper-locked".
    available: () => attempt(() => store.isEncryptionAvailable()) ?? false,
    seal: (text) => store.encryptString(text),
    open: (sealed) => store.decryptString(sealed),
  };
}

export interface VaultDeps {
  readMachineId(): string | null;
  keySource: KeySource;
  sealer: Sealer;
  /**
   * Serves to name the copy of an old pepper that is set aside.
   */
  clock: Pick<Clock, "now">;
}

/**
 * Reasons that arise while the file is read, before a key is needed.
 */
type LoadRefusal =
  | "no-file-path"
  | `read-failed:${string}`
  | "parse-failed"
  | "wrong-version"
  | "no-install-salt";
/**
 * The first may pass by itself. The other two make openState report "locked".
 */
type PepperRefusal = "pepper-unavailable" | "pepper-locked" | "pepper-missing";
export type VaultKeyRefusal = LoadRefusal | PepperRefusal | KeyRefusal | "machine-id-unavailable";
export type VaultRefusal =
  | VaultKeyRefusal
  | "bad-key"
  | "value-not-string"
  | "not-found"
  | "auth-failed"
  | `write-failed:${string}`;

export interface Refused {
  ok: false;
  reason: VaultRefusal;
}
type Done = { ok: true } | Refused;

/** locked: no local key can open it. not-yet: it may open later. */
export type OpenState =
  | { state: "open"; entries: number }
  | { state: "locked"; reason: "pepper-missing" | "pepper-locked" | "auth-failed" }
  | { state: "not-yet"; reason: VaultKeyRefusal | "auth-failed-unbound" };

/** In standard base64. */
interface Entry {
  /**
   * nonce, ct and tag belong to the value under its data key. The three wrap fields hold that data
   * key under the vault key, so rotate can replace them and leave the encrypted value alone.
   */
  nonce: string;
  wrappedKey: string;
  wrapNonce: string;
  wrapTag: string;
  ct: string;
  tag: string;
}

/**
 * Here hardwareBound tells how this key was derived, while the field in Contents tells what the
 * file records. The pepper is kept so that rotate can derive the next key without the sealer.
 */
interface HeldKey {
  kek: Buffer;
  hardwareBound: boolean;
  pepper: string | null;
}

interface Contents {
  installSalt: string;
  /**
   * Values stay unchecked until toEntry looks at one, so a malformed entry fails alone and does
   * not stop the vault from loading.
   */
  entries: Map<string, unknown>;
  /** No file yet: the salt lives in memory until the first write. */
  fresh: boolean;
  /** The file's value; null if the file has none. */
  hardwareBound: boolean | null;
  /**
   * For an existing vault this flag decides whether a pepper is needed, whatever the key source
   * says.
   */
  peppered: boolean;
}

/**
 * Contents and key are filled on first need and held until configure. The key fits the salt in the
 * contents, so the two must change together, as they do in rotate.
 */
export class OttervaleVault {
  readonly #deps: VaultDeps;
  #file: string | null = null;
  #contents: Contents | null = null;
  #key: HeldKey | null = null;

  constructor(deps: VaultDeps, file?: string) {
    this.#deps = deps;
    if (file) this.configure(file);
  }

  /** Reloads even for the same path, which may hold another vault by now. */
  configure(file: string): void {
    this.#file = file;
    this.#contents = null;
    // Scrub before the reference is dropped, since the bytes cannot be reached afterwards.
    scrubBuffer(this.#key?.kek);
    this.#key = null;
  }

  put(name: string, value: string): Done {
    if (typeof name !== "string" || !name) return refused("bad-key");
    if (typeof value !== "string") return refused("value-not-string");
    const opened = this.#open();
    if (!opened.ok) return opened;
    const { contents, key } = opened;
    // Memory changes before the file does. If the save fails, get still serves the new value and
    // the next successful save includes it.
    contents.entries.set(name, sealEntry(value, key.kek));
    return this.#write(contents, key);
  }

  get(name: string): { ok: true; value: string } | Refused {
    if (typeof name !== "string" || !name) return refused("bad-key");
    const opened = this.#open();
    if (!opened.ok) return opened;
    const { contents, key } = opened;
    // Keeps an absent name apart from an entry that is there but does not decrypt.
    if (!contents.entries.has(name)) return refused("not-found");
    const value = openEntry(contents.entries.get(name), key.kek);
    // Compare with null, not for truth: an empty string is a valid value.
    return value === null ? refused("auth-failed") : { ok: true, value };
  }

  /** Needs no key, so it also works on a locked vault. */
  has(name: string): boolean {
    return this.entryNames().includes(name);
  }

  /**
   * A file that cannot be loaded gives an empty list, so use openState to tell that from an empty
   * vault.
   */
  entryNames(): string[] {
    const loaded = this.#load();
    return loaded.ok ? [...loaded.contents.entries.keys()] : [];
  }

  delete(name: string): { ok: true; wasPresent: boolean } | (Refused & { wasPresent?: true }) {
    if (!this.has(name)) return { ok: true, wasPresent: false };
    // Derive the key first: the written file must record how its entries are really bound.
    const opened = this.#open();
    if (!opened.ok) return opened;
    // As in put, memory changes first, so the entry stays gone for this instance even if the save
    // is refused.
    opened.contents.entries.delete(name);
    return { ...this.#write(opened.contents, opened.key), wasPresent: true };
  }

  /** Re-encrypts all entries under a new key. Entries that do not decrypt are dropped and listed. */
  rotate(): { ok: true; droppedKeys?: string[] } | Refused {
    const opened = this.#open();
    if (!opened.ok) return opened;
    const old = opened.key;
    // The id is read again instead of taking over the old binding. This is how an unbound vault
    // becomes bound.
    const machineId = this.#machineId();
    if (this.#deps.keySource.requireMachineId && !machineId)
      return refused("machine-id-unavailable");
    // The new salt changes the key even when machine id and pepper stay the same.
    const installSalt = generateInstallSalt();
    const made = computeKEK({ machineId, installSalt, pepper: old.pepper });
    if (!made.ok) return made;
    const droppedKeys: string[] = [];
    const entries = new Map<string, unknown>();
    for (const [name, entry] of opened.contents.entries) {
      // Only the data key is unwrapped and wrapped again; the value itself is not decrypted. An
      // entry with a damaged ct therefore passes, while one with a damaged wrapTag ends up in
      // droppedKeys.
      const dataKey = unwrap(entry, old.kek);
      if (dataKey) entries.set(name, { ...toEntry(entry), ...wrap(dataKey, made.kek) });
      else droppedKeys.push(name);
      scrubBuffer(dataKey);
    }
    const key = { kek: made.kek, hardwareBound: made.hardwareBound, pepper: old.pepper };
    // A new object with a new map, so a failed save leaves the held contents matching the held
    // key.
    const contents = { ...opened.contents, installSalt, entries };
    const written = this.#write(contents, key);
    if (!written.ok) return written; // the old key still fits the old file
    // Not before the save has succeeded: until then this buffer is the key in use.
    scrubBuffer(old.kek);
    this.#key = key;
    return droppedKeys.length > 0 ? { ok: true, droppedKeys } : written;
  }

  /**
   * Binds a vault created without a machine id, once the id is readable and no entry would be lost. Returns true if
   * this call bound it.
   */
  bindToComputer(): boolean {
    const loaded = this.#load();
    // A missing flag, held as null, does not count as unbound. The file must say false.
    if (!loaded.ok || loaded.contents.fresh || loaded.contents.hardwareBound !== false)
      return false;
    if (!this.#machineId()) return false;
    // get also decrypts the values, so it is stricter than rotate. An empty vault passes and is
    // bound too.
    const everyOneOpens = this.entryNames().every((name) => this.get(name).ok);
    return everyOneOpens && this.rotate().ok;
  }

  /** Writes neither the vault's file nor its pepper. */
  openState(): OpenState {
    const loaded = this.#load();
    if (!loaded.ok) return { state: "not-yet", reason: loaded.reason };
    // Return before #open, which could create a pepper for a fresh vault.
    if (loaded.contents.fresh) return { state: "open", entries: 0 };
    const opened = this.#open();
    if (!opened.ok) {
      const { reason } = opened;
      const forGood = reason === "pepper-missing" || reason === "pepper-locked";
      return forGood ? { state: "locked", reason } : { state: "not-yet", reason };
    }
    const { entries, hardwareBound } = opened.contents;
    // Without entries there is nothing to test the key against.
    if (entries.size === 0) return { state: "open", entries: 0 };
    // One entry that unwraps proves the key. With two entries, one of them damaged, the result is
    // still "open" with a count of 2.
    for (const entry of entries.values()) {
      const dataKey = unwrap(entry, opened.key.kek);
      scrubBuffer(dataKey);
      if (dataKey) return { state: "open", entries: entries.size };
    }
    // The failure is inconclusive unless both the key and the file are bound to a machine id.
    if (!opened.key.hardwareBound || hardwareBound === false) {
      return { state: "not-yet", reason: "auth-failed-unbound" };
    }
    return { state: "locked", reason: "auth-failed" };
  }

  /** For diagnostics. */
  info(): {
    loaded: boolean;
    hardwareBound: boolean;
    entryCount: number;
    installSalt: string | null;
  } {
    // Reports what is in memory and loads nothing, so before first use the count is 0 even if the
    // file has entries. The salt is cut to its first six characters.
    const salt = this.#contents?.installSalt;
    return {
      loaded: this.#contents !== null,
      hardwareBound: this.#key?.hardwareBound ?? false,
      entryCount: this.#contents?.entries.size ?? 0,
      installSalt: salt ? `${salt.slice(0, 6)}…` : null,
    };
  }

  #load(): { ok: true; contents: Contents } | { ok: false; reason: LoadRefusal } {
    if (this.#contents) return { ok: true, contents: this.#contents };
    if (!this.#file) return { ok: false, reason: "no-file-path" };
    const read = readVault(this.#file);
    // Fresh contents are held as well. Otherwise each call would make another salt, and a key
    // derived earlier would no longer fit.
    if (read.ok) this.#contents = read.contents;
    return read;
  }

  #open(): { ok: true; contents: Contents; key: HeldKey } | { ok: false; reason: VaultKeyRefusal } {
    const loaded = this.#load();
    if (!loaded.ok) return loaded;
    const { contents } = loaded;
    if (this.#key) return { ok: true, contents, key: this.#key };
    const { requireMachineId, pepper: takesPepper } = this.#deps.keySource;
    // The key of such a file was derived without an id. Using the id once it is readable would
    // give a different key, so it is ignored until rotate.
    const unbound = contents.hardwareBound === false && !requireMachineId;
    const machineId = unbound ? null : this.#machineId();
    // Check the id first, to avoid creating a pepper for a vault that cannot be written.
    if (requireMachineId && !machineId) return { ok: false, reason: "machine-id-unavailable" };
    let pepper: string | null = null;
    // A fresh vault follows the key source and an existing one follows its file. So a vault
    // written without a pepper still opens without one after the key source starts to ask for it.
    if (contents.peppered || (takesPepper && contents.fresh)) {
      const found = this.#pepper(contents.fresh);
      if (!found.ok) return found;
      pepper = found.pepper;
    }
    const made = computeKEK({ machineId, installSalt: contents.installSalt, pepper });
    if (!made.ok) return made;
    // Without an id, computeKEK derives from a substitute. That key cannot open a bound file, and
    // put would add entries under the wrong key.
    if (contents.hardwareBound && !made.hardwareBound) {
      return { ok: false, reason: "machine-id-unavailable" };
    }
    this.#key = { kek: made.kek, hardwareBound: made.hardwareBound, pepper };
    return { ok: true, contents, key: this.#key };
  }

  #machineId(): string | null {
    // An empty id becomes null, so callers have one case to test.
    return attempt(() => this.#deps.readMachineId()) || null;
  }

  /**
   * Finds the pepper beside the vault file. It creates one just for a fresh vault, whose entries
   * do not depend on an earlier pepper.
   */
  #pepper(fresh: boolean): { ok: true; pepper: string } | { ok: false; reason: PepperRefusal } {
    const { sealer, clock } = this.#deps;
    if (!this.#file || !sealer.available()) return { ok: false, reason: "pepper-unavailable" };
    const file = join(dirname(this.#file), PEPPER_FILE);
    const found = readPepper(file, sealer);
    if (found.state === "open") return { ok: true, pepper: found.pepper };
    if (found.state === "unreadable") return { ok: false, reason: "pepper-unavailable" };
    // A new pepper could not open the existing entries, so the loss is reported instead.
    if (!fresh) {
      return { ok: false, reason: found.state === "absent" ? "pepper-missing" : "pepper-locked" };
    }
    try {
      // An unreadable pepper from an earlier vault would lock this one permanently.
      if (found.state === "locked") renameSync(file, `${file}.old-${clock.now()}`);
      // 32 random bytes give 64 hexadecimal digits, the form that PEPPER demands in computeKEK.
      const pepper = randomBytes(PEPPER_BYTES).toString("hex");
      // The pepper is on disk before a vault file can depend on it. If the vault's own save then
      // fails, a later attempt finds this pepper and uses it again.
      writeFileAtomicSync(file, sealer.seal(pepper));
      return { ok: true, pepper };
    } catch {
      return { ok: false, reason: "pepper-unavailable" };
    }
  }

  #write(contents: Contents, key: HeldKey): Done {
    if (!this.#file) return refused("no-file-path");
    const file = {
      v: VAULT_VERSION,
      installSalt: contents.installSalt,
      hardwareBound: key.hardwareBound,
      ...(key.pepper ? { peppered: true } : {}),
      entries: Object.fromEntries(contents.entries),
    };
    try {
      // Saves the complete vault, including earlier changes whose own save failed.
      writeFileAtomicSync(this.#file, JSON.stringify(file));
    } catch (error) {
      return refused(`write-failed:${errorMessage(error)}`);
    }
    const { hardwareBound } = key;
    // Runs after a successful save, so the flags match the file. On failure the old record stays,
    // but put and delete have already changed its map.
    this.#contents = { ...contents, fresh: false, hardwareBound, peppered: key.pepper !== null };
    return { ok: true };
  }
}

function refused(reason: VaultRefusal): Refused {
  return { ok: false, reason };
}

// ---- files ----------------------------------------------------------------------------------------------------------

function readVault(
  file: string,
): { ok: true; contents: Contents } | { ok: false; reason: LoadRefusal } {
  let text: string;
  try {
    text = readFileSync(file, "utf8");
  } catch (error) {
    // A missing file alone starts a new vault. Other read errors are refused, or the next save
    // could replace a vault that exists.
    if (errorCode(error) !== "ENOENT")
      return { ok: false, reason: `read-failed:${errorMessage(error)}` };
    const contents: Contents = {
      installSalt: generateInstallSalt(),
      entries: new Map(),
      fresh: true,
      hardwareBound: null,
      peppered: false,
    };
    return { ok: true, contents };
  }
  const stored = parseRecord(text);
  if (!stored) return { ok: false, reason: "parse-failed" };
  const { v, installSalt, hardwareBound, peppered, entries } = stored;
  // Checked before the other fields, so a newer layout is reported as a wrong version and not as a
  // missing salt.
  if (v !== VAULT_VERSION) return { ok: false, reason: "wrong-version" };
  if (typeof installSalt !== "string") return { ok: false, reason: "no-install-salt" };
  return {
    ok: true,
    contents: {
      installSalt,
      entries: new Map(isRecord(entries) ? Object.entries(entries) : []),
      fresh: false,
      hardwareBound: typeof hardwareBound === "boolean" ? hardwareBound : null,
      peppered: peppered === true,
    },
  };
}

/**
 * #pepper acts on the difference: a fresh vault replaces an absent or locked pepper, but an
 * unreadable one is left in place, since it may become readable.
 */
export type PepperRead =
  | { state: "open"; pepper: string }
  | { state: "absent" | "unreadable" | "locked" };

/** Call only while the sealer is available. */
export function readPepper(file: string, sealer: Sealer): PepperRead {
  let sealed: Buffer;
  try {
    sealed = readFileSync(file);
  } catch (error) {
    return { state: errorCode(error) === "ENOENT" ? "absent" : "unreadable" };
  }
  try {
    const pepper = sealer.open(sealed);
    // Text of the wrong form counts as locked too, because computeKEK would refuse it.
    return PEPPER.test(pepper) ? { state: "open", pepper } : { state: "locked" };
  } catch {
    return { state: "locked" };
  }
}

// ---- entries --------------------------------------------------------------------------------------------------------

function sealEntry(value: string, kek: Buffer): Entry {
  // Each call makes its own data key, so replacing a value does not reuse the key of the old one.
  const dataKey = randomBytes(32);
  const { nonce, sealed, tag } = encrypt(Buffer.from(value), dataKey);
  const entry = { nonce, ...wrap(dataKey, kek), ct: sealed, tag };
  // The wrapped copy in the entry is now the way back to this key.
  scrubBuffer(dataKey);
  return entry;
}

function wrap(dataKey: Buffer, kek: Buffer): Pick<Entry, "wrappedKey" | "wrapNonce" | "wrapTag"> {
  const { nonce, sealed, tag } = encrypt(dataKey, kek);
  return { wrappedKey: sealed, wrapNonce: nonce, wrapTag: tag };
}

/**
 * Gives null both for a malformed entry and for a key that does not fit. The caller owns the
 * returned buffer and must scrub it.
 */
function unwrap(stored: unknown, kek: Buffer): Buffer | null {
  const entry = toEntry(stored);
  return (
    entry && decrypt({ nonce: entry.wrapNonce, sealed: entry.wrappedKey, tag: entry.wrapTag }, kek)
  );
}

function openEntry(stored: unknown, kek: Buffer): string | null {
  const entry = toEntry(stored);
  const dataKey = unwrap(stored, kek);
  const plain =
    entry && dataKey && decrypt({ nonce: entry.nonce, sealed: entry.ct, tag: entry.tag }, dataKey);
  // Copy the text out before the buffers are scrubbed. An empty plaintext gives "", and a failure
  // gives null.
  const value = plain?.toString("utf8") ?? null;
  scrubBuffer(dataKey);
  scrubBuffer(plain);
  return value;
}

/**
 * Checks that the six fields are strings, not that they hold valid base64. Other properties are
 * left out, so rotate does not carry them over.
 */
function toEntry(stored: unknown): Entry | null {
  if (!isRecord(stored)) return null;
  const { nonce, wrappedKey, wrapNonce, wrapTag, ct, tag } = stored;
  return typeof nonce === "string" &&
    typeof wrappedKey === "string" &&
    typeof wrapNonce === "string" &&
    typeof wrapTag === "string" &&
    typeof ct === "string" &&
    typeof tag === "string"
    ? { nonce, wrappedKey, wrapNonce, wrapTag, ct, tag }
    : null;
}
