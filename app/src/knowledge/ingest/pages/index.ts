/**
 * NAME     pages: the words of a Pages document (2013 and later)
 * PURPOSE  Reads the body, then footnotes, text boxes and notes.
 * SCOPE    Exports extractPages, for extract.ts.
 * NOTES    Leaves out tables, headers and footers, which Pages stores apart from the text.
 */
import { capUtf8, type ExtractResult, FAILED, MAX_OUTPUT_BYTES, toResult } from "../plain-text.ts";
import { readDirectory, readEntry } from "../zip.ts";
import { archives, storageText } from "./archive.ts";
import { unframe } from "./snappy.ts";
import { FormatError } from "./wire-format.ts";

const MAX_STREAM_BYTES = 64 * 1024 * 1024;
/** Limits everything that is decompressed for one file. */
const MAX_TOTAL_BYTES = 128 * 1024 * 1024;
const DOCUMENT = "Index/Document.iwa";
const INNER_ZIP = "Index.zip";
const STORAGE_TYPE = 2001;
/** Body, footnotes, text boxes and notes. */
const KIND_ORDER = [0, 2, 3, 4];

export function extractPages(bytes: Buffer): ExtractResult {
  const directory = readDirectory(bytes);
  const inner = directory?.has(DOCUMENT) ? null : readEntry(bytes, directory?.get(INNER_ZIP));
  const document = inner
    ? readEntry(inner, readDirectory(inner)?.get(DOCUMENT))
    : readEntry(bytes, directory?.get(DOCUMENT));
  const left = MAX_TOTAL_BYTES - (inner?.length ?? 0) - (document?.length ?? 0);
  if (!document || left < 0) return FAILED;
  try {
    const stream = unframe(document, Math.min(MAX_STREAM_BYTES, left));
    const storages = Array.from(archives(stream))
      .filter(({ type }) => type === STORAGE_TYPE)
      .map(({ payload }) => storageText(payload));
    const texts = KIND_ORDER.flatMap((kind) =>
      storages.filter((one) => one.kind === kind && one.text),
    );
    return toResult(capUtf8(texts.map(({ text }) => text).join("\n\n"), MAX_OUTPUT_BYTES));
  } catch (error) {
    if (error instanceof FormatError) return FAILED;
    throw error;
  }
}
