/**
 * NAME     extract-cache: keeps the text of documents beside the search index
 * PURPOSE  An unchanged PDF or workbook is not read again at the next start.
 * SCOPE    Exports createExtractCache, for extract.ts, and CACHED_TEXT.
 * NOTES    A cached text's own modification time is the time of its extraction: reading it changes nothing.
 */
import { randomUUID } from "node:crypto";
import { readFile } from "node:fs";
import { mkdir, readdir, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import { errorMessage } from "#main/shared/errors.ts";
import { replaceFile } from "#main/shared/files.ts";
import { createLog } from "#main/shared/log.ts";
import { sha256 } from "#main/shared/values.ts";

/** A document's status when its caller found it. */
export interface DocumentStat {
  readonly size: number;
  readonly mtimeMs: number;
}

export interface ExtractCacheCaps {
  readonly maxSidecars?: number | undefined;
  readonly maxSidecarBytes?: number | undefined;
}

export interface ExtractCache {
  /** Returns "" if there is no cached text. */
  recall(fullPath: string, document: DocumentStat): Promise<string>;
  /** Never rejects. */
  remember(fullPath: string, document: DocumentStat, text: string): Promise<void>;
  /** Removes the texts of all others. Never rejects. */
  keepOnly(documents: readonly { full: string; stat: DocumentStat }[]): Promise<void>;
}

interface Tally {
  count: number;
  bytes: number;
}

const MAX_SIDECARS = 4000;
const MAX_SIDECAR_BYTES = 256 * 1024 * 1024;
/** A full folder is pruned to this part of its caps, so that not every write prunes. */
const KEPT_PART = 0.9;
const ENDING = ".txt";
/** The names of cached texts, and of those that are being written. No other file is ever removed. */
export const CACHED_TEXT = /^[\da-f]{64}\.txt/;
/** Raise it when a reader gives another text for the same document. */
const READERS_VERSION = 5;
const log = createLog("knowledge");
const readText = promisify(readFile);

/** What each cache folder holds. One update follows another, so that parallel writes count correctly. */
const tallies = new Map<string, Promise<Tally>>();

export function createExtractCache(
  cacheDir: string,
  { maxSidecars = MAX_SIDECARS, maxSidecarBytes = MAX_SIDECAR_BYTES }: ExtractCacheCaps = {},
): ExtractCache {
  const folder = join(cacheDir, "extracted");

  return {
    async recall(fullPath, document) {
      const text = await readText(sidecarOf(fullPath, document), "utf8").catch(() => "");
      // After a power cut, Windows can leave zeros where the text was not on the disk yet.
      return /\S/.test(text) && !text.endsWith("\0") ? text : "";
    },
    async remember(fullPath, document, text) {
      const sidecar = sidecarOf(fullPath, document);
      // A crash must not leave part of a text under the final name.
      const temporary = `${sidecar}.${randomUUID()}.tmp`;
      try {
        await mkdir(folder, { recursive: true, mode: 0o700 });
        await writeFile(temporary, text, { mode: 0o600 });
        await replaceFile(temporary, sidecar);
        const tally = note(tallies.get(folder), Buffer.byteLength(text));
        tallies.set(folder, tally);
        await tally;
      } catch (error) {
        log.warn("a document’s text was not cached:", errorMessage(error));
        await rm(temporary, { force: true }).catch(() => undefined);
      }
    },
    async keepOnly(documents) {
      const kept = new Set(documents.map(({ full, stat }) => sidecarOf(full, stat)));
      for (const name of await readdir(folder).catch(() => [])) {
        const path = join(folder, name);
        if (CACHED_TEXT.test(name) && !kept.has(path))
          await rm(path, { force: true }).catch(() => undefined);
      }
      tallies.delete(folder);
    },
  };

  function sidecarOf(fullPath: string, { size, mtimeMs }: DocumentStat): string {
    return join(folder, sha256(`${READERS_VERSION}\0${fullPath}\0${size}\0${mtimeMs}`) + ENDING);
  }

  async function note(before: Promise<Tally> | undefined, bytes: number): Promise<Tally> {
    const last = await before;
    const tally = last
      ? { count: last.count + 1, bytes: last.bytes + bytes }
      : total(await listSidecars());
    const isFull = tally.count > maxSidecars || tally.bytes > maxSidecarBytes;
    return isFull ? prune() : tally;
  }

  async function prune(): Promise<Tally> {
    const newestFirst = (await listSidecars()).sort((a, b) => b.mtimeMs - a.mtimeMs);
    const kept: Tally = { count: 0, bytes: 0 };
    for (const { path, size } of newestFirst) {
      const fits =
        kept.count < Math.floor(KEPT_PART * maxSidecars) &&
        kept.bytes + size <= KEPT_PART * maxSidecarBytes;
      if (fits) {
        kept.count += 1;
        kept.bytes += size;
      } else await rm(path, { force: true }).catch(() => undefined);
    }
    return kept;
  }

  async function listSidecars(): Promise<(DocumentStat & { path: string })[]> {
    const names = await readdir(folder).catch(() => []);
    const listed = names
      .filter((name) => CACHED_TEXT.test(name) && name.endsWith(ENDING))
      .map(async (name) => {
        const path = join(folder, name);
        const status = await stat(path).catch(() => null);
        return status ? [{ path, size: status.size, mtimeMs: status.mtimeMs }] : [];
      });
    return (await Promise.all(listed)).flat();
  }
}

function total(sidecars: readonly DocumentStat[]): Tally {
  return { count: sidecars.length, bytes: sidecars.reduce((sum, { size }) => sum + size, 0) };
}
