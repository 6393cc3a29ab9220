/**
 * NAME     extract-text: reads a document's text for a project
 * PURPOSE  Plain text is read here; every other kind goes through the document readers.
 * SCOPE    extractText, PICK_EXT
 */
import { extname } from "node:path";
import type { Unreadable } from "#bridge/types/projects.ts";
import { canExtract } from "#main/knowledge/ingest/extract.ts";
import { readTextFile } from "#main/knowledge/ingest/text-file.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";

const log = createLog("projects");

export type DocumentText = { ok: true; text: string } | { ok: false; reason: Unreadable };
/** Reads a PDF, a workbook and so on. */
export type Extractor = (
  path: string,
) => Promise<{ text: string } | { text: null; reason?: Unreadable }>;

const TEXT = "txt md markdown csv tsv json yaml yml";
const CODE = "js ts tsx jsx py rb go rs java swift c h cpp hpp cs php sh sql html css xml";
export const TEXT_EXT: ReadonlySet<string> = new Set(
  `${TEXT} ${CODE}`.split(" ").map((extension) => `.${extension}`),
);
/** What the file panel offers. */
export const PICK_EXT = `pdf rtf xlsx xls docx pages ${TEXT} ${CODE} png jpg jpeg`.split(" ");

export async function extractText(path: string, extract: Extractor): Promise<DocumentText> {
  try {
    const extension = extname(path).toLowerCase();
    if (TEXT_EXT.has(extension)) return await readPlainText(path);
    if (!canExtract(extension)) return { ok: false, reason: "unsupported" };
    const read = await extract(path);
    if (read.text?.trim()) return { ok: true, text: read.text };
    return { ok: false, reason: ("reason" in read && read.reason) || "empty" };
  } catch (error) {
    log.warn("a document could not be read:", errorMessage(error));
    return { ok: false, reason: "failed" };
  }
}

async function readPlainText(path: string): Promise<DocumentText> {
  const text = await readTextFile(path);
  if (text === null) return { ok: false, reason: "unsupported" };
  return text.trim() ? { ok: true, text } : { ok: false, reason: "empty" };
}
