/**
 * NAME     write-file: writes a file whole or not at all
 * PURPOSE  a crash, a full disk or a kill leaves the old file as it was, never half a new one
 * SCOPE    writeFileWhole (stores that must know at once), writeFileWholeLater; every store under the user data folder
 * NOTES    temporary name beside the target, flush, rename; folder 0700, file 0600. Both throw what the disk said.
 */
import { randomBytes } from "node:crypto";
import {
  closeSync,
  fsyncSync,
  mkdirSync,
  openSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { mkdir, open, rename, rm } from "node:fs/promises";
import { dirname } from "node:path";

const FILE_MODE = 0o600;
const FOLDER_MODE = 0o700;

export function writeFileWhole(path: string, data: string | Uint8Array): void {
  mkdirSync(dirname(path), { recursive: true, mode: FOLDER_MODE });
  const waiting = temporaryName(path);
  try {
    const file = openSync(waiting, "wx", FILE_MODE);
    try {
      writeFileSync(file, data);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    renameSync(waiting, path);
  } catch (error) {
    rmSync(waiting, { force: true });
    throw error;
  }
}

export async function writeFileWholeLater(path: string, data: string | Uint8Array): Promise<void> {
  await mkdir(dirname(path), { recursive: true, mode: FOLDER_MODE });
  const waiting = temporaryName(path);
  try {
    const file = await open(waiting, "wx", FILE_MODE);
    try {
      await file.writeFile(data);
      await file.sync();
    } finally {
      await file.close();
    }
    await rename(waiting, path);
  } catch (error) {
    await rm(waiting, { force: true });
    throw error;
  }
}

function temporaryName(path: string): string {
  return `${path}.${randomBytes(6).toString("hex")}.tmp`;
}
