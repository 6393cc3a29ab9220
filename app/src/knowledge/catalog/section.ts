/**
 * NAME     section: cuts the part out of a document that covers an identifier
 * PURPOSE  A procedure is given whole, not as a window around one word.
 * SCOPE    sectionFor
 */
import { cutText } from "#page/lib/common/cut-text.ts";
import { normId } from "./identifiers.ts";
import { HEADING_RE } from "./structure.ts";

export interface Section {
  /** "" if the section does not begin with one. */
  readonly heading: string;
  readonly text: string;
}

const MAX_BYTES = 4000;

export function sectionFor(text: string, id: string, maxBytes = MAX_BYTES): Section | null {
  const key = normId(id);
  if (!key || !/\S/.test(text)) return null;
  // Searched in the text itself: upper case can be longer, and would shift the position.
  const at = text.search(new RegExp(key.replace(/[^\w\s]/g, "\\$&"), "i"));
  const section = (at < 0 ? text : around(text, at)).trim();
  const isLong = Buffer.byteLength(section) > maxBytes;
  return {
    heading: at < 0 ? "" : (HEADING_RE.exec(firstLine(section))?.[2]?.trim() ?? ""),
    text: isLong ? `${cutText(section, maxBytes)}…` : section,
  };
}

/** From the heading before `at` up to the next one that does not belong to it. */
function around(text: string, at: number): string {
  const start = text.startsWith("#") ? 0 : -1;
  const mark = Math.max(start, text.lastIndexOf("\n#", at - 1) + 1 || -1);
  const depth = mark < 0 ? 0 : (HEADING_RE.exec(firstLine(text.slice(mark)))?.[1]?.length ?? 0);
  for (let line = text.indexOf("\n#", at); line >= 0; line = text.indexOf("\n#", line + 1)) {
    const level = HEADING_RE.exec(firstLine(text.slice(line + 1)))?.[1]?.length;
    if (level && (depth === 0 || level <= depth)) return text.slice(Math.max(0, mark), line);
  }
  return text.slice(Math.max(0, mark));
}

function firstLine(text: string): string {
  const end = text.indexOf("\n");
  return end < 0 ? text : text.slice(0, end);
}
