/**
 * NAME     extract: the plain text of a PDF or an office document
 * PURPOSE  Every failure is a result with its reason, so that a missing reader is told apart from a broken file.
 * SCOPE    Exports extract, extractAsync, canExtract and readersInstallable. Callers read plain text files themselves.
 * NOTES    Pictures are recognised as documents, but nothing here reads their text yet.
 */
import { execFile, execFileSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { extname } from "node:path";
import { promisify } from "node:util";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { createExtractCache, type DocumentStat, type ExtractCacheCaps } from "./extract-cache.ts";
import { OFFICE_READERS } from "./office-readers.ts";
import { readPdf, readPdfSync } from "./pdf-reader.ts";
import { type ExtractResult, FAILED, toResult } from "./plain-text.ts";
import { readInThread } from "./reader-thread.ts";

export interface ExtractOptions extends ExtractCacheCaps {
  /** Text is cached in this folder if `stat` is given too. */
  cacheDir?: string | undefined;
  stat?: DocumentStat | undefined;
}

const PICTURES = new Set([".png", ".jpg", ".jpeg"]);
const NO_TOOL: ExtractResult = { text: null, reason: "no-tool" };

/** Only a development run uses it. Keeps a table's columns side by side. */
const PDF_TOOLS = ["/opt/homebrew/bin", "/usr/local/bin", "/usr/bin"].map(
  (at) => `${at}/pdftotext`,
);
const PDF_TOOL_LIMITS = {
  timeout: 20_000,
  maxBuffer: 4 * 1024 * 1024 + 64 * 1024,
  windowsHide: true,
};

/** `extension` includes its dot, in any case. */
export function canExtract(extension: string): boolean {
  const kind = extension.toLowerCase();
  return kind === ".pdf" || OFFICE_READERS.has(kind) || PICTURES.has(kind);
}

export function isPicture(extension: string): boolean {
  return PICTURES.has(extension.toLowerCase());
}

/** False if a reader that the user installs would never be used. */
export function readersInstallable(): boolean {
  return !isRealPackaged();
}

/** Blocks until the document is read. */
export function extract(fullPath: string): ExtractResult {
  const extension = extname(fullPath).toLowerCase();
  if (!canExtract(extension)) return FAILED;
  if (isPicture(extension)) return NO_TOOL;
  try {
    const reader = OFFICE_READERS.get(extension);
    if (reader) return reader(readFileSync(fullPath));
    const text = readPdfSync(fullPath);
    if (text) return text;
    const tool = pdfTool();
    if (!tool) return NO_TOOL;
    return toResult(
      execFileSync(tool, pdfToolArgs(fullPath), {
        ...PDF_TOOL_LIMITS,
        encoding: "utf8",
        stdio: ["ignore", "pipe", "ignore"],
      }),
    );
  } catch {
    return FAILED;
  }
}

/** Returns a document's cached text, or null if it must be read. */
export async function recallExtracted(
  fullPath: string,
  { cacheDir, stat }: ExtractOptions,
): Promise<ExtractResult | null> {
  const text = cacheDir && stat && (await createExtractCache(cacheDir).recall(fullPath, stat));
  return text ? { text, cached: true } : null;
}

export async function extractAsync(
  fullPath: string,
  { cacheDir, stat, ...caps }: ExtractOptions = {},
): Promise<ExtractResult> {
  if (!canExtract(extname(fullPath))) return FAILED;
  if (!cacheDir || !stat) return readDocument(fullPath);
  const cached = await recallExtracted(fullPath, { cacheDir, stat });
  if (cached) return cached;
  const result = await readDocument(fullPath);
  if (result.text !== null)
    await createExtractCache(cacheDir, caps).remember(fullPath, stat, result.text);
  return result;
}

async function readDocument(fullPath: string): Promise<ExtractResult> {
  const extension = extname(fullPath).toLowerCase();
  if (isPicture(extension)) return NO_TOOL;
  try {
    const reader = OFFICE_READERS.get(extension);
    if (reader) return (await readInThread(fullPath)) ?? reader(await readFile(fullPath));
    const text = await readPdf(fullPath);
    if (text) return text;
    const tool = pdfTool();
    if (!tool) return NO_TOOL;
    const run = promisify(execFile)(tool, pdfToolArgs(fullPath), PDF_TOOL_LIMITS);
    run.child.stdin?.end();
    return toResult((await run).stdout);
  } catch {
    return FAILED;
  }
}

function pdfTool(): string | undefined {
  return isRealPackaged() ? undefined : PDF_TOOLS.find((path) => existsSync(path));
}

function pdfToolArgs(fullPath: string): string[] {
  return ["-layout", "-enc", "UTF-8", "-q", fullPath, "-"];
}
