/**
 * NAME     typed-values: turns what the user types into a field's new value
 */
import { isRecord } from "#page/lib/common/records.ts";
import { clockTime } from "#page/lib/common/wording.ts";
import type { ViewRow } from "./types.ts";
import { isText } from "./values.ts";

const LIST_MAX = 20;
const WORD_MAX = 64;

/** "1:05", "1:02:03" or "0:07.5". Empty for a time that isn't one. */
export function clock(seconds: unknown): string {
  if (typeof seconds !== "number" || !(seconds >= 0) || !Number.isFinite(seconds)) return "";
  const tenths = Math.round(seconds * 10);
  return `${clockTime(tenths / 10)}${tenths % 10 ? `.${tenths % 10}` : ""}`;
}

/** In seconds. NaN for a text that isn't a time. */
export function parseClock(text: string): number {
  const plain = text.trim().replace(",", ".");
  if (!/^(\d{1,2}:)?(\d{1,3}:)?\d{1,5}(\.\d{1,3})?$/.test(plain)) return NaN;
  const parts = plain.split(":").map(Number);
  if (parts.slice(1).some((part) => part >= 60)) return NaN;
  return parts.reduce((seconds, part) => seconds * 60 + part, 0);
}

type Typed<T> = { value: T } | { why: string };

const wordsOf = ({ value }: Pick<ViewRow, "value">): string[] =>
  Array.isArray(value) ? value.filter((word) => typeof word === "string") : [];

export function tagsAdd(
  row: Pick<ViewRow, "value" | "max" | "chars">,
  typed: string,
): Typed<string[]> {
  const { max = LIST_MAX, chars = WORD_MAX } = row;
  const words = wordsOf(row);
  const pieces = typed
    .split(/[,\n]/)
    .map((piece) => piece.replace(/\s+/g, " ").trim())
    .filter(Boolean);
  if (pieces.length === 0) return { why: "empty" };
  if (pieces.some((piece) => Array.from(piece).length > chars)) {
    return { why: `at most ${chars} characters each` };
  }
  const known = new Set(words.map((word) => word.toLowerCase()));
  const added = pieces.filter((piece) => {
    const isNew = !known.has(piece.toLowerCase());
    known.add(piece.toLowerCase());
    return isNew;
  });
  if (added.length === 0) return { why: "already there" };
  if (words.length + added.length > max) return { why: `at most ${max}` };
  return { value: [...words, ...added] };
}

export function tagsRemove(row: Pick<ViewRow, "value">, word: string): string[] {
  return wordsOf(row).filter((each) => each !== word);
}

/** The boxes show tenths. A time that is still as shown means the exact one. */
function exactTime(text: string, ...shown: readonly unknown[]): number {
  const exact = shown.find((time) => typeof time === "number" && clock(time) === text.trim());
  return typeof exact === "number" ? exact : parseClock(text);
}

/** `bad` names the box to mark. */
export function rangeFrom(
  { min = 0, max = Infinity, clear, value }: Pick<ViewRow, "min" | "max" | "clear" | "value">,
  fromText: string,
  toText: string,
): { value: { fromS: number; toS: number } | null } | { why: string; bad?: "from" | "to" } {
  const given = [fromText, toText].filter(isText).length;
  if (given === 0) return clear ? { value: null } : { why: "empty" };
  if (given === 1) return { why: "incomplete" };
  const old = isRecord(value) ? value : {};
  const from = exactTime(fromText, old["fromS"]);
  const to = exactTime(toText, old["toS"], max);
  if (Number.isNaN(from)) return { why: "from", bad: "from" };
  if (Number.isNaN(to)) return { why: "to", bad: "to" };
  if (from < min || from >= max) return { why: "from", bad: "from" };
  if (to <= from || to > max) return { why: "to", bad: "to" };
  const thousandths = (seconds: number) => Math.round(seconds * 1000) / 1000;
  return { value: { fromS: thousandths(from), toS: Math.min(thousandths(to), max) } };
}

/**
 * The whole list that a row over one item of it sends, worked out from the field's present list: another row of
 * the same list may have changed it since this row was drawn.
 */
export function changedList(
  { item }: Pick<ViewRow, "item">,
  value: unknown,
  present: unknown,
): unknown {
  if (!item || !Array.isArray(present)) return present;
  const { index, base, removable } = item;
  const kind = Reflect.get(base, "kind");
  const now = present.findIndex((other) => isRecord(other) && other["kind"] === kind);
  if (index >= 0 && now < 0 && !removable) return present; // the item has gone, and its details with it
  return itemValue({ item: { ...item, list: present, index: now } }, value) ?? present;
}

/** The whole list, as the row was drawn. Undefined when there is nothing to send. */
export function itemValue({ item }: Pick<ViewRow, "item">, value: unknown): unknown[] | undefined {
  if (!item) return undefined;
  const { list, index, key, base, removable } = item;
  const old = list[index];
  const isNew = index < 0 || index >= list.length;
  const record = !isNew && isRecord(old) ? old : base;
  const put = (next: object) => (isNew ? [...list, next] : list.with(index, next));

  if (typeof key !== "string") {
    if (!isRecord(value)) return undefined;
    return put({ ...record, [key[0]]: value["fromS"], [key[1]]: value["toS"] });
  }
  const isEmpty =
    value === null || value === undefined || (typeof value === "string" && !isText(value));
  if (!isEmpty) return put({ ...record, [key]: typeof value === "string" ? value.trim() : value });
  if (isNew) return undefined;
  if (removable) return list.toSpliced(index, 1);
  return put(Object.fromEntries(Object.entries(record).filter(([name]) => name !== key)));
}
