/**
 * NAME     index-cache: keeps the search index of a knowledge folder on disk
 * PURPOSE  An unchanged folder is not indexed again at the next start.
 * SCOPE    Exports read, write, cacheDir, cachePath and CACHE_VERSION, for the knowledge corpus.
 * NOTES    The file contains the documents' text, so it lies in their folder and goes with it. One record per line:
 *          the header, "C" chunks, "L" lengths, "P" a term's postings, and last "E" with the number of terms. A file
 *          without that line is incomplete and is not used.
 */
import { createReadStream } from "node:fs";
import { chmod, mkdir, open, readdir, rename, rm } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import { errorCode, errorMessage } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { isCount, isNumber, isRecord, parseRecord, toText } from "#main/shared/values.ts";
import type { Chunk, SearchIndex } from "./retrieval/index.ts";

/** Raise it when the tokens, the chunks or this format change. Files of other versions are not read. */
export const CACHE_VERSION = 5;

const LINES_PER_WRITE = 500;
/** The postings of common terms are long lines. */
const CHARS_PER_WRITE = 128 * 1024;
const LENGTHS_PER_LINE = 500;
const READ_TURN_CHARS = 16 * 1024;
const PREFIX = "index-";
const log = createLog("knowledge");

export function cacheDir(knowledgeDir: string): string {
  const override = process.env["OV_CACHE_DIR"];
  if (override) return override;
  return knowledgeDir ? join(knowledgeDir, ".app-cache") : join(homedir(), ".appdata", "cache");
}

export function cachePath(hash: string, knowledgeDir: string): string {
  return join(cacheDir(knowledgeDir), cacheName(hash));
}

function cacheName(hash: string): string {
  return `${PREFIX}${CACHE_VERSION}-${hash}.ndjson`;
}

/** Returns false if the index was not written. Never rejects. */
export async function write(
  hash: string,
  index: SearchIndex | null,
  knowledgeDir: string,
): Promise<boolean> {
  if (!hash || !index) return false;
  const folder = cacheDir(knowledgeDir);
  const target = join(folder, cacheName(hash));
  const temporary = `${target}.${process.pid}.${Date.now()}.tmp`;
  try {
    await mkdir(folder, { recursive: true, mode: 0o700 });
    await chmod(folder, 0o700).catch(() => undefined);
    const file = await open(temporary, "wx", 0o600);
    try {
      let lines: string[] = [];
      let size = 0;
      for (const line of toLines(index)) {
        size += line.length;
        if (lines.push(line) < LINES_PER_WRITE && size < CHARS_PER_WRITE) continue;
        await file.write(lines.join(""));
        lines = [];
        size = 0;
        await nextTurn();
      }
      await file.write(lines.join(""));
    } finally {
      await file.close();
    }
    await rename(temporary, target);
    await removeOthers(folder, cacheName(hash));
    return true;
  } catch (error) {
    log.warn("the search index was not cached:", errorMessage(error));
    await rm(temporary, { force: true }).catch(() => undefined);
    return false;
  }
}

function* toLines({ chunks, lengths, postings, size, avgLen }: SearchIndex): Generator<string> {
  yield `${JSON.stringify({ v: CACHE_VERSION, size, avgLen })}\n`;
  for (const { source, text, title } of chunks) {
    yield `C${JSON.stringify({ source, text, title })}\n`;
  }
  for (let at = 0; at < lengths.length; at += LENGTHS_PER_LINE) {
    yield `L${JSON.stringify(lengths.slice(at, at + LENGTHS_PER_LINE))}\n`;
  }
  for (const [term, counts] of postings) yield `P${JSON.stringify([term, [...counts]])}\n`;
  yield `E${postings.size}\n`;
}

/** Each file holds the whole text of the corpus, so only the newest stays. */
async function removeOthers(folder: string, kept: string): Promise<void> {
  for (const name of await readdir(folder).catch(() => [])) {
    if (!name.startsWith(PREFIX) || name === kept) continue;
    await rm(join(folder, name), { force: true }).catch(() => undefined);
  }
}

/** Returns null if there is no usable index. Never rejects. */
export async function read(hash: string, knowledgeDir: string): Promise<SearchIndex | null> {
  if (!hash) return null;
  const stream = createReadStream(cachePath(hash, knowledgeDir), { encoding: "utf8" });
  try {
    return await readIndex(stream);
  } catch (error) {
    if (errorCode(error) !== "ENOENT") {
      log.warn("the cached search index is not usable:", errorMessage(error));
    }
    return null;
  } finally {
    stream.destroy();
  }
}

async function readIndex(stream: AsyncIterable<string>): Promise<SearchIndex | null> {
  const record = createRecord();
  let rest = "";
  let sinceTurn = 0;
  for await (const piece of stream) {
    const lines = (rest + piece).split("\n");
    rest = lines.pop() ?? "";
    for (const line of lines) {
      if (!record.add(line)) return null;
      sinceTurn += line.length + 1;
      if (sinceTurn < READ_TURN_CHARS) continue;
      sinceTurn = 0;
      await nextTurn();
    }
  }
  return rest && !record.add(rest) ? null : record.end();
}

function createRecord() {
  const chunks: Chunk[] = [];
  const lengths: number[] = [];
  const postings = new Map<string, ReadonlyMap<number, number>>();
  let header: { size: number; avgLen: number } | null = null;
  let terms = Number.NaN;

  return {
    /** Returns false for a file of another version. */
    add(given: string): boolean {
      const line = given.endsWith("\r") ? given.slice(0, -1) : given;
      if (!header) header = readHeader(line);
      else if (line.startsWith("E")) terms = Number.parseInt(line.slice(1), 10);
      else if (line) addValue(line.charAt(0), JSON.parse(line.slice(1)));
      return header !== null;
    },
    /** Returns null if a line is missing. */
    end(): SearchIndex | null {
      const isWhole =
        postings.size === terms && chunks.length === header?.size && lengths.length === header.size;
      return header && isWhole ? { chunks, lengths, postings, ...header } : null;
    },
  };

  function addValue(kind: string, value: unknown): void {
    if (kind === "C" && isRecord(value)) {
      const { source, text, title } = value;
      chunks.push({ source: toText(source), text: toText(text), title: toText(title) });
    } else if (kind === "L" && Array.isArray(value)) {
      for (const length of value) lengths.push(Number(length));
    } else if (kind === "P" && Array.isArray(value)) {
      const [term, counts]: unknown[] = value;
      if (Array.isArray(counts)) postings.set(toText(term), new Map(counts));
    }
  }
}

function readHeader(line: string): { size: number; avgLen: number } | null {
  const { v, size, avgLen } = parseRecord(line) ?? {};
  return v === CACHE_VERSION && isCount(size) && isNumber(avgLen) ? { size, avgLen } : null;
}
