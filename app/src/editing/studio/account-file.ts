/**
 * NAME     account-file: one small JSON file in the signed-in account's own folder
 * PURPOSE  A file that can't be read now is never saved over, and a damaged one is set aside first.
 * SCOPE    createAccountFile, for the Edit Studio's presets, defaults and brand kit
 * NOTES    The folder is looked up for each call, so that a change of account counts at once.
 */
import { renameSync, statSync } from "node:fs";
import { isAbsolute, join } from "node:path";
import { attempt } from "#main/shared/errors.ts";
import { pathExists, readTextIfExists, writeFileAtomicSync } from "#main/shared/files.ts";
import { createLog } from "#main/shared/log.ts";
import { parseRecord, type UnknownRecord } from "#main/shared/values.ts";

const log = createLog("studio");
const FOLDER = "edit-studio";
const MAX_BYTES = 512 * 1024;

export type FileRefusal = "no-account" | "too-large" | "unwritable";
export type Stored =
  | { state: "missing" | "damaged" | "unreadable" }
  | { state: "read"; record: UnknownRecord };

export interface AccountFile {
  read(): Stored;
  /** Refuses when the last read failed: the text would lack what the file holds. */
  write(text: string): { ok: true; file: string } | { ok: false; why: FileRefusal };
  /** Null while no account is signed in. */
  path(): string | null;
}

export interface AccountFileDeps {
  /** Null while no account is signed in. */
  accountDir: () => string | null;
  now: () => number;
}

export function createAccountFile(name: string, { accountDir, now }: AccountFileDeps): AccountFile {
  /** The file that the last read could not read. */
  let unread: string | null = null;

  function path(): string | null {
    const dir = attempt(accountDir);
    return dir && isAbsolute(dir) ? join(dir, FOLDER, name) : null;
  }

  function readAt(file: string): Stored {
    try {
      if (!pathExists(file)) return { state: "missing" };
      const facts = statSync(file);
      if (!facts.isFile() || facts.size > MAX_BYTES) return { state: "damaged" };
      const record = parseRecord(readTextIfExists(file) ?? "");
      return record ? { state: "read", record } : { state: "damaged" };
    } catch (error) {
      log.warn(`${name} could not be read:`, error);
      return { state: "unreadable" };
    }
  }

  return {
    path,
    read() {
      const file = path();
      const stored: Stored = file ? readAt(file) : { state: "missing" };
      unread = stored.state === "unreadable" ? file : null;
      return stored;
    },
    write(text) {
      const file = path();
      if (!file) return { ok: false, why: "no-account" };
      if (Buffer.byteLength(text) > MAX_BYTES) return { ok: false, why: "too-large" };
      const { state } = readAt(file);
      if (state === "unreadable" || unread === file) return { ok: false, why: "unwritable" };
      try {
        if (state === "damaged") renameSync(file, `${file}.corrupt-${now()}`);
        writeFileAtomicSync(file, text);
        return { ok: true, file };
      } catch (error) {
        log.warn(`${name} could not be saved:`, error);
        return { ok: false, why: "unwritable" };
      }
    },
  };
}
