/**
 * NAME     structure: a document's kind, title and headings, read from its lines
 * PURPOSE  Describes a document in one line, without a model.
 * SCOPE    Exports classify, card, titleOf, headings and HEADING_RE, for the catalogue.
 */
import { cutText } from "#page/lib/common/cut-text.ts";

export type DocKind = "procedure" | "reference" | "log" | "notes";

export interface Heading {
  readonly level: number;
  readonly text: string;
}

export const HEADING_RE = /^(#{1,6})\s+(\S.*)$/;
const STEP_RE = /^\s{0,8}(?:\d{1,3}[.)]\s|step\s+\d|[-*]\s\[[ x]\]\s)/i;
const TABLE_RE = /^\s{0,8}\|[^|]*\|/;
const DATE_RE = /^\W{0,6}(?:\d{4}-\d\d-\d\d|\d{1,2}[./]\d{1,2}[./]\d{2,4})\b/;
const MIN_STEPS = 3;
const MIN_ROWS = 4;
const MIN_DATES = 4;
const MAX_TITLE_CHARS = 80;
const CARD_MAX = 240;
const IDS_ON_CARD = 6;

export function headings(lines: readonly string[]): Heading[] {
  return lines.flatMap((line) => {
    const [, marks, text] = (line.startsWith("#") && HEADING_RE.exec(line)) || [];
    return marks && text ? { level: marks.length, text: text.trim() } : [];
  });
}

export function classify(lines: readonly string[]): DocKind {
  const count = (pattern: RegExp): number => lines.filter((line) => pattern.test(line)).length;
  const steps = count(STEP_RE);
  if (steps >= MIN_STEPS) return "procedure";
  if (count(TABLE_RE) >= MIN_ROWS) return "reference";
  const dates = count(DATE_RE);
  return dates >= MIN_DATES && dates > steps ? "log" : "notes";
}

/** The main heading, else the file's name. A workbook's headings only name its sheets. */
export function titleOf(rel: string, found: readonly Heading[]): string {
  const main = found.find(({ level }) => level === 1)?.text;
  const name = rel.split("/").at(-1) ?? "";
  return cutText(main ?? name.replace(/\.[A-Za-z0-9]{1,8}$/, ""), MAX_TITLE_CHARS);
}

export function card(
  title: string,
  found: readonly string[],
  identifiers: readonly string[],
): string {
  const listed = identifiers.slice(0, IDS_ON_CARD).join(", ");
  const more = identifiers.length - IDS_ON_CARD;
  const parts = [
    found.slice(1, 4).join(" · "),
    listed && `covers ${listed}${more > 0 ? ` +${more}` : ""}`,
  ].filter(Boolean);
  const line = [title, ...parts].join(" — ");
  return line.length > CARD_MAX ? `${cutText(line, CARD_MAX - 1)}…` : line;
}
