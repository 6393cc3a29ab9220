/**
 * NAME     section: finds the part of a document that covers an identifier
 * PURPOSE  A procedure is given whole, not as a window around one word.
 * SCOPE    sectionFor
 */
import { normId } from "./identifiers.ts";
import { HEADING_RE } from "./structure.ts";

/** Positions in the text. */
export interface Section {
  readonly start: number;
  readonly end: number;
}

/** Returns null for a document that never writes the identifier. */
export function sectionFor(text: string, id: string): Section | null {
  const key = normId(id);
  // Searched in the text itself: upper case can be longer, and would shift the position.
  const at = key ? text.search(new RegExp(key.replace(/[^\w\s]/g, "\\$&"), "i")) : -1;
  return at < 0 ? null : around(text, at);
}

/** From the heading before `at` up to the next one that does not belong to it. */
function around(text: string, at: number): Section {
  const first = text.startsWith("#") ? 0 : -1;
  const mark = Math.max(first, text.lastIndexOf("\n#", at - 1) + 1 || -1);
  const start = Math.max(0, mark);
  const depth = mark < 0 ? 0 : (HEADING_RE.exec(lineAt(text, mark))?.[1]?.length ?? 0);
  for (let line = text.indexOf("\n#", at); line >= 0; line = text.indexOf("\n#", line + 1)) {
    const level = HEADING_RE.exec(lineAt(text, line + 1))?.[1]?.length;
    if (level && (depth === 0 || level <= depth)) return { start, end: line };
  }
  return { start, end: text.length };
}

function lineAt(text: string, start: number): string {
  const end = text.indexOf("\n", start);
  return text.slice(start, end < 0 ? undefined : end);
}
