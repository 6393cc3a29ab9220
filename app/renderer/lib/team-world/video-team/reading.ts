/**
 * NAME     reading: reads the fields of events that come from the main process
 * SCOPE    lineOf, textOf, countOf, finiteOf. Pure.
 */
import { toText } from "../../common/to-text.ts";

// oxlint-disable-next-line no-control-regex -- control characters are what this removes
const BLANKS = /[\u0000-\u001f\u007f\s]+/g;

/** Returns one line of at most that many characters. */
export function lineOf(value: unknown, max: number): string {
  const line = toText(value).replace(BLANKS, " ").trim();
  return line.length > max ? `${line.slice(0, max - 1).trimEnd()}…` : line;
}

/** Returns a text that is not empty, or null. */
export function textOf(value: unknown): string | null {
  return typeof value === "string" && value !== "" ? value : null;
}

/** Returns a whole number from 0, or null. */
export function countOf(value: unknown): number | null {
  return typeof value === "number" && Number.isInteger(value) && value >= 0 ? value : null;
}

export function finiteOf(value: unknown): number | null {
  return typeof value === "number" && Number.isFinite(value) ? value : null;
}
