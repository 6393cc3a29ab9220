/**
 * NAME     extract-text: reads a document's text for a project
 * PURPOSE  Plain text is read here; every other kind goes through the document readers.
 * SCOPE    extractText, PICK_EXT
 */
import { open } from "node:fs/promises";
import { extname } from "node:path";
import type { Unreadable } from "#bridge/types/projects.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";

const log = createLog("projects");

export type DocumentText = { ok: true; text: string } | { ok: false; reason: Unreadable };
/** Reads a PDF, a workbook and so on. */
export type Extractor = (
  path: string,
) => Promise<{ text: string } | { text: null; reason?: Unreadable }>;

/** A longer text is cut, not refused. */
export const MAX_TEXT = 4 * 1024 * 1024;
const PROBE_BYTES = 8192;

const TEXT = "txt md markdown csv tsv json yaml yml";
const CODE = "js ts tsx jsx py rb go rs java swift c h cpp hpp cs php sh sql html css xml";
export const TEXT_EXT: ReadonlySet<string> = new Set(
  `${TEXT} ${CODE}`.split(" ").map((extension) => `.${extension}`),
);
/** What the file panel offers. */
export const PICK_EXT = `pdf rtf xlsx xls docx pages ${TEXT} ${CODE} png jpg jpeg`.split(" ");

export async function extractText(path: string, extract: Extractor): Promise<DocumentText> {
  try {
    if (TEXT_EXT.has(extname(path).toLowerCase())) return await readPlainText(path);
    const read = await extract(path);
    if (read.text?.trim()) return { ok: true, text: read.text };
    return { ok: false, reason: ("reason" in read && read.reason) || "empty" };
  } catch (error) {
    log.warn("a document could not be read:", errorMessage(error));
    return { ok: false, reason: "failed" };
  }
}

async function readPlainText(path: string): Promise<DocumentText> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const buffer = Buffer.alloc(Math.min(size, MAX_TEXT));
    let length = 0;
    while (length < buffer.length) {
      const { bytesRead } = await file.read(buffer, length, buffer.length - length, length);
      if (bytesRead === 0) break;
      length += bytesRead;
    }
    if (buffer.subarray(0, Math.min(length, PROBE_BYTES)).includes(0)) {
      return { ok: false, reason: "unsupported" };
    }
    // As a stream, the decoder leaves out a character that was cut in half.
    const text = new TextDecoder().decode(buffer.subarray(0, length), { stream: true });
    return text.trim() ? { ok: true, text } : { ok: false, reason: "empty" };
  } finally {
    await file.close();
  }
}
