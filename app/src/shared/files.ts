/**
 * NAME     files: atomic writes, and reads that tell a missing file from an unreadable one
 * PURPOSE  A crash, a full disk or a kill leaves the old file intact, never half of a new one.
 * SCOPE    Exports writeFileAtomic, writeFileAtomicSync, discardFileSync, pathExists, namesIn and readTextIfExists, for
 *          every store in the user data folder, and replaceFile, for finished files anywhere.
 * NOTES    Writes a temporary file beside the target, flushes and renames it. Folders get 0700, files 0600.
 */
import { randomBytes } from "node:crypto";
import {
  closeSync,
  fsyncSync,
  lstatSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  unlinkSync,
  writeFileSync,
} from "node:fs";
import { mkdir, open, rename, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { attempt, errorCode } from "./errors.ts";

const FILE_MODE = 0o600;
const FOLDER_MODE = 0o700;
/** Some network shares and memory cards cannot flush at all. A full or failing disk has other error codes. */
const CANNOT_FLUSH = ["EINVAL", "ENOTSUP", "ENOSYS", "ENOTTY", "EPERM"];
/** Windows cannot replace or remove a file while a virus scanner, indexer or backup briefly has it open. */
const HELD_OPEN = ["EPERM", "EBUSY", "EACCES"];
const HELD_OPEN_WAITS_MS = [10, 30, 80, 180];
const TEMPORARY_SUFFIX = /^\.[0-9a-f]{12}\.tmp$/;

const sweptPaths = new Set<string>();

/** True for a broken link too. Throws if the answer cannot be determined. */
export function pathExists(path: string): boolean {
  return lstatSync(path, { throwIfNoEntry: false }) !== undefined;
}

/** Returns nothing for a folder that is missing or can't be listed. */
export function namesIn(dir: string): string[] {
  try {
    return readdirSync(dir);
  } catch {
    return [];
  }
}

/** Returns null for a missing file. Throws for an unreadable one, which must not be treated as empty and overwritten. */
export function readTextIfExists(path: string): string | null {
  try {
    return readFileSync(path, "utf8");
  } catch (error) {
    if (errorCode(error) === "ENOENT") return null;
    throw error;
  }
}

export function writeFileAtomicSync(path: string, data: string | Uint8Array): void {
  mkdirSync(dirname(path), { recursive: true, mode: FOLDER_MODE });
  sweepTemporaryFiles(path);
  const temporary = temporaryName(path);
  try {
    const file = openSync(temporary, "wx", FILE_MODE);
    try {
      writeFileSync(file, data);
      flushSync(file);
    } finally {
      closeSync(file);
    }
    retryHeldOpenSync(() => renameSync(temporary, path));
  } catch (error) {
    attempt(() => rmSync(temporary, { force: true }));
    throw error;
  }
}

export async function writeFileAtomic(path: string, data: string | Uint8Array): Promise<void> {
  await mkdir(dirname(path), { recursive: true, mode: FOLDER_MODE });
  sweepTemporaryFiles(path);
  const temporary = temporaryName(path);
  try {
    const file = await open(temporary, "wx", FILE_MODE);
    try {
      await file.writeFile(data);
      await file.sync().catch((error: unknown) => throwUnless(CANNOT_FLUSH, error));
    } finally {
      await file.close();
    }
    await replaceFile(temporary, path);
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => undefined);
    throw error;
  }
}

/**
 * Removes a file that must not be read again, or at least empties it. Throws if neither works.
 * The `maxRetries` of `rmSync` would not do: newer Node versions retry without a pause.
 */
export function discardFileSync(path: string): void {
  try {
    retryHeldOpenSync(() => unlinkSync(path));
  } catch (error) {
    if (errorCode(error) === "ENOENT") return;
    writeFileSync(path, ""); // a file that is held open can often still be emptied
  }
}

function flushSync(file: number): void {
  try {
    fsyncSync(file);
  } catch (error) {
    throwUnless(CANNOT_FLUSH, error);
  }
}

function retryHeldOpenSync(call: () => void): void {
  for (const ms of HELD_OPEN_WAITS_MS) {
    try {
      return call();
    } catch (error) {
      throwUnless(HELD_OPEN, error);
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms);
    }
  }
  call();
}

/** Renames `from` to `to`, and tries again while another program briefly has either file open. */
export async function replaceFile(from: string, to: string): Promise<void> {
  for (const ms of HELD_OPEN_WAITS_MS) {
    try {
      return await rename(from, to);
    } catch (error) {
      throwUnless(HELD_OPEN, error);
      await pause(ms);
    }
  }
  await rename(from, to);
}

function throwUnless(harmless: readonly string[], error: unknown): void {
  if (!harmless.includes(errorCode(error))) throw error;
}

function temporaryName(path: string): string {
  return `${path}.${randomBytes(6).toString("hex")}.tmp`;
}

/**
 * Removes the temporary files that killed runs left beside `path`, at this run's first write to it.
 * Files newer than this process are spared: another writer may be about to rename them.
 */
function sweepTemporaryFiles(path: string): void {
  if (sweptPaths.has(path)) return;
  const [folder, target] = [dirname(path), basename(path)];
  const names = attempt(() => readdirSync(folder));
  if (!names) return;
  sweptPaths.add(path);
  for (const name of names) {
    if (!name.startsWith(target) || !TEMPORARY_SUFFIX.test(name.slice(target.length))) continue;
    const file = join(folder, name);
    attempt(() => lstatSync(file).mtimeMs < performance.timeOrigin && rmSync(file));
  }
}
