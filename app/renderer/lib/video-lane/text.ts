/**
 * NAME     text: brings texts and numbers from the editing lane into the form that its views show
 */
import { toText } from "../common/to-text.ts";
import { clockTime } from "../common/wording.ts";

const JPEG = /^data:image\/jpeg;base64,[A-Za-z0-9+/]+={0,2}$/;

/** `max` counts characters as a reader would, not UTF-16 units. */
export function oneLine(value: unknown, max: number): string {
  // oxlint-disable-next-line no-control-regex -- they become spaces
  const plain = toText(value).replace(/[\u0000-\u001f\u007f]+/g, " ");
  const line = plain.replace(/\s+/g, " ").trim();
  if (line.length <= max) return line;
  const characters = Array.from(line);
  return characters.length <= max ? line : `${characters.slice(0, max - 1).join("")}…`;
}

/** "0:05", "12:30" or "1:02:05". Fractions are dropped. */
export function clockText(seconds: unknown): string {
  return clockTime(typeof seconds === "number" && seconds > 0 ? seconds : 0);
}

/** "1 cut" or "3 cuts" */
export const counted = (count: number, one: string, many = `${one}s`): string =>
  `${count.toLocaleString("en-US")} ${count === 1 ? one : many}`;

export function numberIn(value: unknown, min: number, max: number): number | null {
  return typeof value === "number" && value >= min && value <= max ? value : null;
}

export const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

/** Pictures come from this computer only, never from an address. */
export const isLocalPicture = (value: unknown): value is string =>
  typeof value === "string" && JPEG.test(value);
