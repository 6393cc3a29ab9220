/**
 * NAME     xlsx-dates: tells which cells of a workbook are dates, and writes them as such
 * PURPOSE  A workbook stores a date as a number, and only the cell's style says what it is. "When is it due?" must not be
 *          answered with 45231.
 * SCOPE    parseDates and dateOf, for xlsx.ts. Pure.
 * NOTES    Durations such as 26:30 hours stay numbers.
 */
import { decodeReferences } from "#main/shared/xml-references.ts";
import { attribute, elements } from "./xml.ts";

export interface WorkbookDates {
  /** The styles that show a number as a date or a time of day. */
  readonly styles: ReadonlySet<number>;
  /** The day of the number 0, in days since 1970. */
  readonly epoch: number;
}

/** Number formats that every workbook has. The second range is for East Asian dates. */
const BUILT_IN = [
  [14, 22],
  [27, 36],
  [50, 58],
] as const;
const [EPOCH_1900, EPOCH_1904] = [-25_569, -24_107];
/** The 1900 system counts a 29 February 1900, which never was. */
const LEAP_BUG = 60;
const DAY_MINUTES = 24 * 60;
const MAX_DAYS = 2_958_466; // the end of the year 9999

export function parseDates(stylesXml: string, workbookXml: string): WorkbookDates {
  const custom = new Map<string, boolean>();
  for (const { attributes } of elements(stylesXml, "numFmt")) {
    const code = decodeReferences(attribute(attributes, "formatCode") ?? "");
    custom.set(attribute(attributes, "numFmtId") ?? "", isDateFormat(code));
  }
  const styles = new Set<number>();
  const [cellStyles] = elements(stylesXml, "cellXfs");
  for (const [at, { attributes }] of [...elements(cellStyles?.inner ?? "", "xf")].entries()) {
    const id = attribute(attributes, "numFmtId") ?? "";
    const isBuiltIn = BUILT_IN.some(([from, to]) => Number(id) >= from && Number(id) <= to);
    if (custom.get(id) ?? isBuiltIn) styles.add(at);
  }
  const [properties] = elements(workbookXml, "workbookPr");
  const is1904 = /^(?:1|true)$/.test(attribute(properties?.attributes ?? "", "date1904") ?? "");
  return { styles, epoch: is1904 ? EPOCH_1904 : EPOCH_1900 };
}

function isDateFormat(code: string): boolean {
  const [first = ""] = code.split(";");
  if (/\[(?:h+|m+|s+)\]/i.test(first)) return false;
  const letters = first.replace(/"[^"]*"|\[[^\]]*\]|[\\_*]./g, "");
  return /[ydh]|mmm/i.test(letters);
}

/** "2026-03-01", "2026-03-01 14:30" or "14:30". */
export function dateOf(number: number, { epoch }: WorkbookDates): string {
  if (number < 0 || number >= MAX_DAYS) return String(number);
  const minutes = Math.round(number * DAY_MINUTES);
  const time = new Date((minutes % DAY_MINUTES) * 60_000).toISOString().slice(11, 16);
  if (minutes < DAY_MINUTES) return time;
  const days = Math.floor(minutes / DAY_MINUTES);
  const shift = epoch === EPOCH_1900 && days < LEAP_BUG ? 1 : 0;
  const day = new Date((epoch + days + shift) * DAY_MINUTES * 60_000).toISOString().slice(0, 10);
  return minutes % DAY_MINUTES === 0 ? day : `${day} ${time}`;
}
