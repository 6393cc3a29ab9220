/**
 * NAME     output: the one file that an export or a decode job may write
 * PURPOSE  The page never supplies a path. Its output is collected beside the destination and takes
 *          its name at the end, never overwriting a file.
 * SCOPE    createOutput for engine-process.ts; partFiles
 * NOTES    A killed job leaves nothing behind. Joining a long movie takes seconds, and does not
 *          block the app.
 */
import {
  accessSync,
  closeSync,
  constants,
  linkSync,
  lstatSync,
  openSync,
  rmSync,
  statfsSync,
  statSync,
  writeSync,
} from "node:fs";
import { type FileHandle, open } from "node:fs/promises";
import { dirname, join, parse } from "node:path";
import { attempt, errorCode } from "#main/shared/errors.ts";

const PIECE_BYTES = 4 * 1024 * 1024;

export type Refused = { ok: false; code: string; message: string; needed?: number };
export interface Output {
  /** Opens the file that takes the movie's body. */
  check(wanted: unknown): { ok: true } | Refused;
  append(bytes: unknown): true | Refused;
  /** Prepends `head` to the body and moves the result to its destination. */
  finish(head: unknown): Promise<{ ok: true; bytes: number } | Refused>;
  /** Removes any output that has not been finished. */
  close(): void;
}

export function partFiles(output: string): { payload: string; partial: string } {
  const { dir, name, ext } = parse(output);
  return {
    payload: join(dir, `.${name}.partial-payload`),
    partial: join(dir, `.${name}.partial${ext}`),
  };
}

export function createOutput(
  file: string,
  {
    link = linkSync,
    write = writeSync as (file: number, bytes: Uint8Array, at: number) => number,
  } = {},
): Output {
  const { payload, partial } = partFiles(file);
  const isThere = () => attempt(() => lstatSync(file)) !== undefined;
  let stage: "new" | "open" | "joining" | "closed" = "new";
  let body: number | null = null;

  function removeParts(): void {
    for (const path of [payload, partial]) attempt(() => rmSync(path, { force: true }));
  }

  function closeBody(): void {
    const held = body;
    body = null;
    if (held !== null) attempt(() => closeSync(held));
  }

  function goOn(): void {
    if (stage === "closed") throw new Error("the job has ended");
  }

  /** On a volume without links, such as a memory card's, a copy takes the link's place. */
  async function place(): Promise<void> {
    goOn();
    try {
      link(partial, file);
    } catch {
      await writeNew(file, new Uint8Array(), partial, goOn);
    }
  }

  return {
    check(wanted) {
      if (isThere()) return refused("out_exists", "the movie's file already exists");
      const unwritable = refused("out_unwritable", "the folder can't be written");
      if (!isWritableFolder(dirname(file)) || stage === "joining") return unwritable;
      const needed = typeof wanted === "number" && Number.isFinite(wanted) ? wanted : 0;
      const free = attempt(() => statfsSync(dirname(file)));
      const bytes = free ? free.bavail * free.bsize : 0;
      if (bytes > 0 && bytes < needed)
        return { ...refused("disk_full", "not enough space"), needed };
      closeBody();
      removeParts(); // left by a killed export
      body = attempt(() => openSync(payload, "wx")) ?? null;
      if (body === null) return unwritable;
      stage = "open";
      return { ok: true };
    },
    append(bytes) {
      if (body === null) throw new Error("no payload");
      const all = bytesOf(bytes);
      try {
        for (let at = 0; at < all.length;) at += write(body, all, at);
        return true;
      } catch (error) {
        return notWritten(error, "the movie could not be written");
      }
    },
    async finish(head) {
      if (body === null) throw new Error("no payload");
      const first = bytesOf(head);
      closeBody();
      stage = "joining";
      try {
        await writeNew(partial, first, payload, goOn);
        await place();
        return { ok: true, bytes: statSync(file).size };
      } catch (error) {
        const message = "the movie could not be put in place";
        return isThere() ? refused("out_exists", message) : notWritten(error, message);
      } finally {
        removeParts();
      }
    },
    close() {
      const hasParts = stage !== "new";
      stage = "closed";
      closeBody();
      if (hasParts) removeParts();
    },
  };
}

function refused(code: string, message: string): Refused {
  return { ok: false, code, message };
}

const FULL: readonly unknown[] = ["ENOSPC", "EDQUOT"];

function notWritten(error: unknown, message: string): Refused {
  return FULL.includes(errorCode(error))
    ? refused("disk_full", "not enough space")
    : refused("out_unwritable", message);
}

function isWritableFolder(path: string): boolean {
  return !!attempt(() => {
    accessSync(path, constants.W_OK);
    return statSync(path).isDirectory();
  });
}

/**
 * Writes a new file with these bytes followed by `source`. Removes a partial file, and never
 * touches an existing one.
 */
async function writeNew(
  path: string,
  first: Uint8Array,
  source: string,
  goOn: () => void,
): Promise<void> {
  const to = await open(path, "wx");
  try {
    const from = await open(source, "r");
    try {
      await writeAll(to, first);
      const piece = new Uint8Array(PIECE_BYTES);
      for (;;) {
        goOn();
        const { bytesRead } = await from.read(piece, 0, piece.length, null);
        if (bytesRead === 0) break;
        await writeAll(to, piece.subarray(0, bytesRead));
      }
      await to.sync();
      goOn();
    } finally {
      await from.close();
    }
    await to.close();
  } catch (error) {
    await to.close().catch(() => undefined);
    attempt(() => rmSync(path, { force: true }));
    throw error;
  }
}

async function writeAll(file: FileHandle, bytes: Uint8Array): Promise<void> {
  for (let at = 0; at < bytes.length;) at += (await file.write(bytes, at)).bytesWritten;
}

function bytesOf(value: unknown): Uint8Array {
  if (ArrayBuffer.isView(value))
    return new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
  if (value instanceof ArrayBuffer) return new Uint8Array(value);
  throw new Error("not bytes");
}
