/**
 * NAME     documents: the text of a PDF, read by a sandboxed native helper on macOS
 * PURPOSE  An untrusted document is parsed outside the app, with time and size limits.
 * SCOPE    createDocuments
 */
import { existsSync } from "node:fs";
import { helperPath } from "#main/shared/paths.ts";
import { type PlatformIo, runFailure } from "../io.ts";
import type { DocumentsArea, PdfOptions, PdfRead } from "../types.ts";

/**
 * The helper stops at 4 MB of text. The buffer is larger, so that a full read is not an overflow.
 */
const LIMITS = { timeout: 20_000, maxBuffer: 4 * 1024 * 1024 + 64 * 1024 };

export function createDocuments(io: PlatformIo): DocumentsArea {
  function pdfReaderPath(): string | null {
    const path = helperPath("doc-reader", io);
    return existsSync(path) ? path : null;
  }

  function checked(opts: PdfOptions = {}): { path: string } | { refusal: PdfRead } {
    const path = opts.reader === undefined ? pdfReaderPath() : opts.reader;
    if (!path) return { refusal: { ok: false, reason: "binary-missing" } };
    const passes = opts.verify ? opts.verify(path) : io.verifyHash(path);
    return passes === true ? { path } : { refusal: { ok: false, reason: "integrity" } };
  }

  return {
    pdfReaderPath,
    pdfReaderReady: (opts) => "path" in checked(opts),
    async readPdf(fullPath, opts) {
      const reader = checked(opts);
      if ("refusal" in reader) return reader.refusal;
      try {
        const { stdout } = await io.run(reader.path, ["pdf", fullPath], LIMITS);
        return { ok: true, code: 0, stdout };
      } catch (error) {
        return ended(error);
      }
    },
    readPdfSync(fullPath, opts) {
      const reader = checked(opts);
      if ("refusal" in reader) return reader.refusal;
      try {
        const printed = io.runSync(reader.path, ["pdf", fullPath], LIMITS);
        return { ok: true, code: 0, stdout: printed.toString("utf8") };
      } catch (error) {
        return ended(error);
      }
    },
  };
}

function ended(error: unknown): PdfRead {
  const { exitCode, stdout } = runFailure(error);
  return { ok: true, code: exitCode, stdout };
}
