/**
 * NAME     lines: what is said about an edit, in the language the user asked for it
 */
import { LINES, type LineTable } from "./en.ts";
import { LINES_HI } from "./hi.ts";
import { LINES_HI_LATN } from "./hi-latn.ts";

export { LINES, type LineTable } from "./en.ts";
export { LINES_HI } from "./hi.ts";
export { LINES_HI_LATN } from "./hi-latn.ts";

const LINE_TABLES: ReadonlyMap<unknown, LineTable> = new Map<string, LineTable>([
  ["en", LINES],
  ["hi-Latn", LINES_HI_LATN],
  ["hi", LINES_HI],
]);
export const LINE_LANGUAGES: readonly string[] = ["en", "hi-Latn", "hi"];

/** English for any other language. */
export function linesFor(language?: unknown): LineTable {
  return LINE_TABLES.get(language) ?? LINES;
}
