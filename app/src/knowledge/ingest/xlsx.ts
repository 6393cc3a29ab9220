/**
 * NAME     xlsx: the text of an Excel workbook
 * PURPOSE  Small sheets are read whole. Large ones are described: size, column names and the first rows.
 * SCOPE    Exports extractXlsx and its stages, for extract.ts.
 */
import { decodeReferences } from "#main/shared/xml-references.ts";
import { FAILED, type ExtractResult, toResult } from "./plain-text.ts";
import { attribute, elements } from "./xml.ts";
import { dateOf, parseDates, type WorkbookDates } from "./xlsx-dates.ts";
import { readDirectory, readEntry } from "./zip.ts";

const MAX_OUTPUT_BYTES = 2 * 1024 * 1024;
/** A sheet with more rows is described. */
export const SAMPLE_ROWS = 40;
const MAX_SCAN_CHARS = 3 * 1024 * 1024;
const MAX_COLS = 64;
const MAX_SHEETS = 24;
/** Programs built on Microsoft's own library leave out the first number. */
const SHEET_ENTRY = /^xl\/worksheets\/sheet(\d*)\.xml$/i;

export interface ParsedSheet {
  readonly rows: readonly (readonly string[])[];
  /** The number of rows in the whole sheet. */
  readonly total: number;
  /** Some rows are left out. */
  readonly truncated: boolean;
  /** Some columns are left out. */
  readonly isWide: boolean;
}

export function extractXlsx(bytes: Buffer): ExtractResult {
  const directory = readDirectory(bytes);
  if (!directory) return FAILED;
  const read = (name: string) => textOf(readEntry(bytes, directory.get(name)));
  const sheetEntries = [...directory.keys()]
    .flatMap((name) => {
      const number = SHEET_ENTRY.exec(name)?.[1];
      return number === undefined ? [] : { name, number: Number(number) };
    })
    .sort((a, b) => a.number - b.number);
  if (sheetEntries.length === 0) return FAILED;

  const shared = parseSharedStrings(read("xl/sharedStrings.xml"));
  const workbook = read("xl/workbook.xml");
  const dates = parseDates(read("xl/styles.xml"), workbook);
  const names = parseSheetNames(workbook);
  const namesByEntry = parseSheetTargets(workbook, read("xl/_rels/workbook.xml.rels"));
  const blocks: string[] = [];
  let size = 0;
  let isRefused = true; // until one sheet can be read
  const titles = sheetEntries.map(
    ({ name }, i) => (namesByEntry.get(name) ?? names[i]) || `Sheet ${i + 1}`,
  );
  for (const [i, { name }] of sheetEntries.slice(0, MAX_SHEETS).entries()) {
    const part = readEntry(bytes, directory.get(name));
    if (part) isRefused = false;
    const sheet = parseSheet(textOf(part), shared, { dates });
    if (sheet.rows.length === 0) continue;
    const title = titles[i] ?? "";
    const block = describeSheet(title, sheet);
    size += Buffer.byteLength(block);
    if (size > MAX_OUTPUT_BYTES) {
      blocks.push(`## ${title}\n\n(sheet omitted — workbook exceeds the extraction budget)\n`);
      break;
    }
    blocks.push(block);
  }
  // An answer about the whole workbook must not seem complete.
  const unread = titles.slice(MAX_SHEETS);
  if (unread.length > 0) blocks.push(`(further sheets, not read: ${unread.join(", ")})\n`);
  return isRefused ? FAILED : toResult(blocks.join("\n"));
}

/** The same programs write every tag with a prefix, as in `<x:row>`. */
function textOf(part: Buffer | null): string {
  const xml = part?.toString("utf8") ?? "";
  const prefix = /<(\w+):(?:workbook|worksheet|sst|styleSheet)[\s>]/.exec(xml.slice(0, 4096))?.[1];
  return prefix ? xml.replaceAll(`<${prefix}:`, "<").replaceAll(`</${prefix}:`, "</") : xml;
}

function describeSheet(title: string, { rows, total, truncated, isWide }: ParsedSheet): string {
  const lines = [`## ${title}`, ""];
  if (truncated) {
    const columns = rows[0]?.filter(Boolean) ?? [];
    const width = columns.length > 0 ? `, ${columns.length} columns` : "";
    lines.push(`${total.toLocaleString("en")} rows${width}.`);
    if (columns.length > 0) lines.push("", `Columns: ${columns.join(", ")}`);
    lines.push("", `First ${rows.length} rows:`, "");
  }
  for (const row of rows) lines.push(`| ${row.map((cell) => cell || " ").join(" | ")} |`);
  if (truncated) {
    const left = (total - rows.length).toLocaleString("en");
    lines.push("", `(sampled — ${left} further rows not indexed)`);
  }
  if (isWide) lines.push("", `(only the first ${MAX_COLS} columns are indexed)`);
  return `${lines.join("\n")}\n`;
}

/** Cells point into this list, so an empty string keeps its place. */
export function parseSharedStrings(xml: string): string[] {
  return Array.from(elements(xml, "si"), ({ inner }) => {
    // Japanese workbooks add how the text is read aloud.
    const [text = ""] = inner?.split("<rPh", 1) ?? [];
    const runs = Array.from(elements(text, "t"), (run) => run.inner ?? "");
    return decodeReferences(runs.join(""));
  });
}

export function parseSheetNames(workbook: string): string[] {
  return Array.from(elements(workbook, "sheet"), nameOf);
}

function nameOf({ attributes }: { attributes: string }): string {
  return decodeReferences(attribute(attributes, "name") ?? "");
}

/** Maps each sheet's file to its name. Charts on a sheet of their own have names, too, but no rows. */
function parseSheetTargets(workbook: string, relationships: string): Map<string, string> {
  const names = new Map<string, string>();
  for (const sheet of elements(workbook, "sheet")) {
    const id = attribute(sheet.attributes, "[\\w-]+:id");
    if (id) names.set(id, nameOf(sheet));
  }
  const targets = new Map<string, string>();
  for (const { attributes } of elements(relationships, "Relationship")) {
    const name = names.get(attribute(attributes, "Id") ?? "");
    const target = decodeReferences(attribute(attributes, "Target") ?? "");
    if (name) targets.set(target.startsWith("/") ? target.slice(1) : `xl/${target}`, name);
  }
  return targets;
}

export function parseSheet(
  xml: string,
  shared: readonly string[],
  { limit = SAMPLE_ROWS, dates }: { limit?: number; dates?: WorkbookDates } = {},
): ParsedSheet {
  const rows: string[][] = [];
  let isWide = false;
  for (const { inner } of elements(xml.slice(0, MAX_SCAN_CHARS), "row")) {
    if (rows.length >= limit) break;
    const { row, isCut } = parseRow(inner ?? "", shared, dates);
    if (row.some(Boolean)) rows.push(row);
    isWide ||= isCut;
  }
  const total = Math.max(countOf(xml, "<row ") + countOf(xml, "<row>"), rows.length);
  return { rows, total, truncated: xml.length > MAX_SCAN_CHARS || total > rows.length, isWide };
}

function countOf(text: string, part: string): number {
  let count = 0;
  for (let at = text.indexOf(part); at >= 0; at = text.indexOf(part, at + part.length)) count += 1;
  return count;
}

function parseRow(xml: string, shared: readonly string[], dates?: WorkbookDates) {
  const row: string[] = [];
  let isCut = false;
  for (const { attributes, inner } of elements(xml, "c")) {
    const reference = attribute(attributes, "r") ?? "";
    const column = /^[a-z]+\d+$/i.test(reference) ? colIndex(reference) : row.length;
    if (column >= MAX_COLS && inner) isCut = true;
    if (column < 0 || column >= MAX_COLS) continue;
    while (row.length < column) row.push("");
    const type = attribute(attributes, "t");
    const written = inner ? cellValue(type, inner, shared) : "";
    const isNumber = type === undefined || type === "n";
    const value = isNumber ? asShown(written, attribute(attributes, "s"), dates) : written;
    row[column] = value.replace(/\s+/g, " ").trim();
  }
  return { row, isCut };
}

function cellValue(type: string | undefined, cell: string, shared: readonly string[]): string {
  if (type === "inlineStr") return firstText(cell, "t");
  const value = firstText(cell, "v");
  if (type !== "s") return value;
  return value.trim() ? (shared[Number(value)] ?? "") : "";
}

/** The file holds a date as a number of days, and 4.4 as 4.4000000000000004. */
function asShown(written: string, style = "", dates?: WorkbookDates): string {
  const number = Number(written);
  if (written === "" || !Number.isFinite(number)) return written;
  if (dates?.styles.has(Number(style))) return dateOf(number, dates);
  return written.includes(".") ? String(number) : written;
}

function firstText(xml: string, name: string): string {
  const [first] = elements(xml, name);
  return decodeReferences(first?.inner ?? "");
}

/** "A1" is column 0. Returns -1 for anything that is no cell reference. */
export function colIndex(reference: string): number {
  const letters = /^([A-Z]{1,3})\d+$/.exec(reference.toUpperCase())?.[1] ?? "";
  let column = 0;
  for (const letter of letters) column = column * 26 + letter.charCodeAt(0) - 64;
  return column - 1;
}
