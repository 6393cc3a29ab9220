/**
 * NAME     office-readers: the reader of each kind of office document
 * PURPOSE  The same readers run in the main thread and in the reader thread.
 * SCOPE    Exports OFFICE_READERS, by lower-case extension.
 */
import { extractDocx } from "./docx.ts";
import { extractPages } from "./pages/index.ts";
import type { ExtractResult } from "./plain-text.ts";
import { extractRtf } from "./rtf.ts";
import { extractXlsx } from "./xlsx.ts";

export const OFFICE_READERS: ReadonlyMap<string, (bytes: Buffer) => ExtractResult> = new Map([
  [".xlsx", extractXlsx],
  [".docx", extractDocx],
  [".pages", extractPages],
  [".rtf", extractRtf],
]);
