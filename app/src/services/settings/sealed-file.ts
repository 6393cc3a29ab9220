/**
 * NAME     sealed-file: reads and writes a settings file, sealed for this computer
 * PURPOSE  A file that cannot be opened now is never overwritten, and a damaged file is set aside intact.
 * SCOPE    createSealedFiles, used by the settings store for the device file and each account's profile.
 * NOTES    Sealed on macOS and Windows (AES-256-GCM, {v, n, c, t}); plain JSON elsewhere.
 */
import { readFileSync, renameSync } from "node:fs";
import { decrypt, encrypt, isWellFormed, type Sealed } from "#main/services/security/aes-gcm.ts";
import type { Clock } from "#main/shared/clock.ts";
import { errorCode } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { isRecord, parseRecord, type UnknownRecord } from "#main/shared/values.ts";
import { writeFileAtomicSync } from "#main/shared/files.ts";
import { createMachineKey, type MachineKeyDeps } from "./machine-key.ts";
import { mergeSettings } from "./merge.ts";
import { migrateCuaDefaults, migrateCuesReset, migrateKeybindings } from "./migrations.ts";

const log = createLog("app");

/** Settings of features that are gone. */
const RETIRED_SETTINGS = ["relay", "relayUrl", "relayToken", "ottervale"];
const RETIRED_KEYBINDING_ACTIONS = ["toggleMoxel"];
/** Status flags of a read or save. Earlier builds wrote them into the file. */
const RUNTIME_MARKS = [
  "_keyUnavailable",
  "_unreadable",
  "_corrupt",
  "_writeError",
  "_keysSaveError",
  "providerFellBack",
];

/** Overrides while the user's settings are unreadable: nothing acts, listens, reads the screen or greets on its own. */
const NO_KEY_SAFE: UnknownRecord = {
  cua: { enabled: false, computerUse: false, pointer: false, background: false },
  voice: { enabled: false },
  greetOnOpen: false,
  teamWelcome: false,
  notetakerCallOffer: false,
  meetingCueVision: false,
  dictationScreenContext: false,
};

export interface FileRead {
  values: UnknownRecord;
  /**
   * no-key: sealed, and the key is not available yet. unreadable: could not be read, or damaged and could not be set
   * aside. Both return placeholders that must not be saved. corrupt: damaged and now set aside.
   */
  trouble: null | "no-key" | "unreadable" | "corrupt";
}

export interface SealedFilesDeps extends MachineKeyDeps {
  clock: Pick<Clock, "now" | "monotonic">;
  /** Why the machine id could not be read, for the panic log. */
  whyNoId(): string | null;
  /** Called after a damaged file has been renamed to `keptAs`. */
  onSetAside(file: string, keptAs: string): void;
  /** A file that this process has read or written no longer exists. Called before any save recreates it. */
  onRemoved(file: string): void;
  write?: (path: string, text: string) => void;
}

export type Opened =
  /** `reseal`: sealed with the host name's key, and the machine id's key is available now. */
  | { state: "opened"; text: string; reseal: boolean }
  | { state: "not-sealed" }
  | { state: "no-key"; why: string | null }
  | { state: "broken" };

export type Written = { ok: true } | { ok: false; error: string };

export interface SealedFiles {
  readJson(file: string, fallback: object): FileRead;
  writeJson(file: string, values: UnknownRecord): Written;
  encryptEnvelope(text: string): string | null;
  tryDecryptEnvelope(text: string): Opened;
}

export function createSealedFiles(deps: SealedFilesDeps): SealedFiles {
  const machineKey = createMachineKey(deps);
  const write = deps.write ?? writeFileAtomicSync;
  let toldNoKey = false;
  /** Files known to have existed, which tells a removed file from a first run. */
  const existing = new Set<string>();

  function encryptEnvelope(text: string): string | null {
    const held = machineKey.now();
    if (!held) return null;
    const { nonce, sealed, tag } = encrypt(Buffer.from(text), held.key);
    return JSON.stringify({ v: 1, n: nonce, c: sealed, t: tag });
  }

  function tryDecryptEnvelope(text: string): Opened {
    const envelope = envelopeIn(text);
    if (!envelope) return { state: isDamagedEnvelope(text) ? "broken" : "not-sealed" };
    const held = machineKey.now();
    if (!held) return { state: "no-key", why: null };
    const own = decrypt(envelope, held.key);
    const opened = own ?? openAsHost(envelope, held.fallback);
    if (opened) return { state: "opened", text: opened.toString("utf8"), reseal: !own };
    // Most likely sealed with the machine id, which is only temporarily unreadable.
    if (held.fallback && isWellFormed(envelope))
      return { state: "no-key", why: "machine id unreadable" };
    return { state: "broken" };
  }

  function openAsHost(envelope: Sealed, tried: boolean): Buffer | null {
    const hostKey = tried ? null : machineKey.hostKey();
    return hostKey && decrypt(envelope, hostKey);
  }

  function readJson(file: string, fallback: object): FileRead {
    let text: string;
    try {
      text = readFileSync(file, "utf8");
    } catch (error) {
      const code = errorCode(error);
      if (code !== "ENOENT")
        return keyUnavailable(fallback, "unreadable", `unreadable ${code || "error"}`);
      if (existing.delete(file)) deps.onRemoved(file);
      return { values: copyOf(fallback), trouble: null };
    }
    existing.add(file);
    const found = machineKey.seals ? tryDecryptEnvelope(text) : { state: "not-sealed" as const };
    if (found.state === "no-key") return keyUnavailable(fallback, "no-key", found.why);
    if (found.state === "broken")
      return corruptFallback(file, fallback, "envelope decryption failed");
    const sealed = found.state === "opened";
    const body = parseSettingsBody(sealed ? found.text : text);
    if (!body) {
      const what = sealed ? "decrypted" : "plaintext";
      return corruptFallback(file, fallback, `${what} body not parseable`);
    }
    // A plain file comes from a build before sealing. A Mac's host name can change with the network that it joins.
    if (sealed ? found.reseal : machineKey.seals) writeJson(file, body);
    return { values: mergeSettings(copyOf(fallback), body), trouble: null };
  }

  function keyUnavailable(
    fallback: object,
    trouble: "no-key" | "unreadable",
    why: string | null,
  ): FileRead {
    const values = copyOf(fallback);
    for (const [key, safe] of Object.entries(NO_KEY_SAFE)) {
      const usual = values[key];
      if (usual === undefined) continue;
      values[key] = isRecord(usual) && isRecord(safe) ? { ...usual, ...safe } : safe;
    }
    values["onboardingDone"] = true; // The file proves that setup was completed.
    if (!toldNoKey) {
      toldNoKey = true;
      deps.panic(`settings-key: no key yet (${why ?? deps.whyNoId() ?? "unknown"})`);
    }
    return { values, trouble };
  }

  /** A damaged file that cannot be moved is reported as unreadable, so that it is not overwritten. */
  function corruptFallback(file: string, fallback: object, why: string): FileRead {
    const keptAs = `${file}.corrupt-${deps.clock.now()}`;
    try {
      renameSync(file, keptAs);
    } catch (error) {
      return keyUnavailable(
        fallback,
        "unreadable",
        `${why}, not set aside: ${errorCode(error) || "error"}`,
      );
    }
    log.warn(`corrupt settings file preserved at ${keptAs} - ${why}`);
    existing.delete(file);
    deps.onSetAside(file, keptAs);
    return { values: copyOf(fallback), trouble: "corrupt" };
  }

  function writeJson(file: string, values: UnknownRecord): Written {
    const text = JSON.stringify(withoutMarks(values), null, 2);
    const payload = machineKey.seals ? encryptEnvelope(text) : text;
    if (payload === null) {
      log.warn(`refusing to write ${file} - no machine key available`);
      return { ok: false, error: "no-machine-key" };
    }
    try {
      write(file, payload);
      existing.add(file);
      return { ok: true };
    } catch (error) {
      const message = error instanceof Error ? error.message : "";
      log.warn(`failed to write ${file}: ${message}`);
      return { ok: false, error: message || "write-failed" };
    }
  }

  return { readJson, writeJson, encryptEnvelope, tryDecryptEnvelope };
}

// ---- what a file holds ----------------------------------------------------------------------------------------------

/** Parses and migrates a file's text. Returns null if it is not a JSON object. */
export function parseSettingsBody(text: string): UnknownRecord | null {
  const parsed = parseRecord(text);
  if (!parsed) return null;
  const body = migrateKeybindings(withoutMarks(parsed));
  for (const key of RETIRED_SETTINGS) delete body[key];
  const bindings = body["keybindings"];
  if (isRecord(bindings)) for (const action of RETIRED_KEYBINDING_ACTIONS) delete bindings[action];
  return migrateCuesReset(migrateCuaDefaults(body).settings).settings;
}

function withoutMarks(values: UnknownRecord): UnknownRecord {
  return Object.fromEntries(Object.entries(values).filter(([key]) => !RUNTIME_MARKS.includes(key)));
}

function copyOf(values: object): UnknownRecord {
  return { ...structuredClone(values) };
}

function envelopeIn(text: string): Sealed | null {
  const { v, n, c, t } = parseRecord(text) ?? {};
  const isEnvelope =
    v === 1 && typeof n === "string" && typeof c === "string" && typeof t === "string";
  return isEnvelope ? { nonce: n, sealed: c, tag: t } : null;
}

/** No setting has a one-letter name, so a record with two of the envelope's fields is not a plain file. */
function isDamagedEnvelope(text: string): boolean {
  const record = parseRecord(text) ?? {};
  return ["v", "n", "c", "t"].filter((field) => Object.hasOwn(record, field)).length >= 2;
}
