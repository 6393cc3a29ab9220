/**
 * NAME     pdf-reader: the text of a PDF, by the system's own reader
 * PURPOSE  An untrusted PDF is parsed in a sandboxed helper, outside the app.
 * SCOPE    Exports readPdf, readPdfSync, readerAvailable and resultOf, for extract.ts.
 */
import { isAbsolute } from "node:path";
import { platform } from "#main/platform/index.ts";
import type { PdfRead } from "#main/platform/types.ts";
import { type ExtractResult, FAILED, toResult } from "./plain-text.ts";

const EXIT_READ = 0;
const EXIT_LOCKED = 4;

/** Returns null if this build has no usable reader. */
export async function readPdf(fullPath: string): Promise<ExtractResult | null> {
  if (!isSafePath(fullPath)) return FAILED;
  return toExtractResult(await platform().documents.readPdf(fullPath));
}

export function readPdfSync(fullPath: string): ExtractResult | null {
  if (!isSafePath(fullPath)) return FAILED;
  return toExtractResult(platform().documents.readPdfSync(fullPath));
}

export function readerAvailable(): boolean {
  return platform().documents.pdfReaderReady() === true;
}

/** `code` is null for a run that was stopped at its limits. */
export function resultOf(code: number | null, output: string): ExtractResult {
  if (code === EXIT_READ) return toResult(output);
  return code === EXIT_LOCKED ? { text: null, reason: "locked" } : FAILED;
}

function isSafePath(path: string): boolean {
  return isAbsolute(path) && !path.includes("\0");
}

function toExtractResult(read: PdfRead | null): ExtractResult | null {
  return read?.ok ? resultOf(read.code, read.stdout) : null;
}
