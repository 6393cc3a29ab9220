/**
 * NAME     folder-source: reads a folder that the user names or points at
 * PURPOSE  A question about a folder is answered from its documents, without adding them to the knowledge folder.
 * SCOPE    loadFolderSource, pruneFolderSources, and the public names of this folder
 * NOTES    A path is judged where its links lead.
 */
import { opendir, readdir, realpath, rm, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { isAbsolute, join } from "node:path";
import { isDeniedDir, underAllowedRoot } from "#main/services/security/allowed-roots.ts";
import { errorCode } from "#main/shared/errors.ts";
import { type FolderLimits, type FolderRead, readDocsAsync } from "../folder-read/index.ts";
import { listFolders } from "../ingest/cloud-only/index.ts";
import { MAX_OUTPUT_BYTES } from "../ingest/plain-text.ts";
import { buildIndexAsync, type SearchIndex } from "../retrieval/index.ts";
import type { FolderSource } from "./excerpts.ts";
import { below, inCloudDrive, placesFor, type PlacesOptions } from "./places.ts";

export { documentsFor, excerptsFor, type FolderSource, taskPassages } from "./excerpts.ts";
export { findFolders } from "./find-folders.ts";

export interface FolderSourceOptions extends PlacesOptions {
  /** Extracted texts are cached here. */
  cacheDir: string;
  /** The folder is open in front of the user, so it may lie outside the places. */
  pointed?: boolean;
  signal?: AbortSignal;
  onProgress?: (progress: { done: number; total: number }) => void;
}

export type FolderSourceRead =
  | { ok: true; source: FolderSource }
  | {
      ok: false;
      reason: "not-local" | "denied" | "empty" | "cancelled" | "not-allowed" | "unreadable";
      /** How many files are only in the cloud. */
      notLocal?: number;
      /** The folder itself is only in the cloud. */
      folder?: boolean;
    };

/** A turn waits for the read, so it is smaller than that of the knowledge folder. */
const LIMITS: FolderLimits = {
  depth: 8,
  walkEntries: 20_000,
  files: 1_000,
  textBytes: 8 * 1024 * 1024,
};
const MAX_AGE_MS = 30 * 24 * 60 * 60_000;

export async function loadFolderSource(
  path: string,
  options: FolderSourceOptions,
): Promise<FolderSourceRead> {
  const { signal, cacheDir, onProgress } = options;
  const real = await realpath(path).catch((error: unknown) => ({ error: errorCode(error) }));
  if (typeof real !== "string") return unreadable(real.error);
  if (!(await isReadable(real, options))) return { ok: false, reason: "not-allowed" };
  const { away, failed, timedOut } = await listFolders([real], { self: true });
  if (failed || timedOut) return { ok: false, reason: "unreadable" };
  if (away.length > 0) return { ok: false, reason: "not-local", notLocal: 0, folder: true };
  try {
    await (await opendir(real)).close();
  } catch (error) {
    return unreadable(errorCode(error));
  }

  const read = await readDocsAsync(real, {
    limits: LIMITS,
    extractCacheDir: cacheDir,
    ...(signal && { signal }),
    ...(onProgress && { onProgress }),
  });
  if (signal?.aborted) return { ok: false, reason: "cancelled" };
  if (read.unlisted) return { ok: false, reason: "unreadable" };
  if (read.docs.length === 0) {
    const { notLocal } = read;
    return notLocal > 0
      ? { ok: false, reason: "not-local", notLocal }
      : { ok: false, reason: "empty" };
  }
  const index = await buildIndexAsync(read.docs);
  if (signal?.aborted) return { ok: false, reason: "cancelled" };
  return { ok: true, source: toSource(read, index) };
}

function unreadable(code: string): FolderSourceRead {
  return { ok: false, reason: ["EACCES", "EPERM"].includes(code) ? "denied" : "unreadable" };
}

/** A folder that was found by its name must still be in one of the places. */
async function isReadable(real: string, options: FolderSourceOptions): Promise<boolean> {
  const home = await realpath(options.home ?? homedir()).catch(() => "");
  if (!home) return false;
  const places: string[] = [];
  for (const [key, place] of placesFor(options)) {
    const at = await realpath(place).catch(() => null);
    if (at === null) continue;
    const way = real === at ? [] : below(real, at);
    // The app's own knowledge folder lies where the app keeps its data, which is denied otherwise.
    if (key === "knowledge" && way?.every((name) => !isDeniedDir(name))) return true;
    if (way) places.push(at);
  }
  const isAllowed = underAllowedRoot(real, home) || inCloudDrive(real, home);
  return isAllowed && (options.pointed === true || places.length > 0);
}

function toSource(read: FolderRead, index: SearchIndex): FolderSource {
  const heads = read.docs.map((doc) => ({ ...doc, size: Buffer.byteLength(doc.text) }));
  return {
    index,
    // The document readers end a text at their limit, up to three bytes before it.
    heads: heads.map(({ rel, text, size }) => ({ rel, text, cut: size > MAX_OUTPUT_BYTES - 4 })),
    priority: read.priority,
    bytes: heads.reduce((sum, { size }) => sum + size, 0),
    skipped: {
      unsupported: read.unsupported,
      unsupportedNames: read.unsupportedNames,
      large: read.skippedLarge,
      largeNames: read.largeNames,
      binary: read.skippedBinary,
      secret: read.secretSkipped,
      imagesNoTool: read.imagesNoTool,
    },
    noTextLayer: read.noTextLayer,
    needsTool: read.needsTool,
    extractFailed: read.extractFailed,
    locked: read.locked,
    notLocal: read.notLocal,
    overLimit: read.overLimit,
  };
}

/** Removes extracted texts that are older than 30 days. Returns how many. Never rejects. */
export async function pruneFolderSources(
  cacheDir: string,
  { now = Date.now() }: { now?: number } = {},
): Promise<number> {
  if (!isAbsolute(cacheDir)) return 0;
  const folder = join(cacheDir, "extracted");
  const files = (await readdir(folder).catch(() => [])).filter((name) => name.endsWith(".txt"));
  let removed = 0;
  for (const name of files) {
    const path = join(folder, name);
    try {
      if (now - (await stat(path)).mtimeMs <= MAX_AGE_MS) continue;
      await rm(path);
      removed += 1;
    } catch {
      // stays for the next time
    }
  }
  return removed;
}
