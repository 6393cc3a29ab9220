/**
 * NAME     items: the list that a long task works through
 * PURPOSE  An item that was ticked off stays done, also when the task is carried on or read back from the disk.
 * SCOPE    TaskItems, itemsOf, readItems, tickItem, withEarlierTicks; pure
 */
import { isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { JOB_LIMITS } from "../long-job/limits.ts";
import { scrub } from "../screen-control/scrub.ts";

export interface TaskItems {
  /** Null when the task only counts them. */
  names: string[] | null;
  /** Null when there is no list. */
  total: number | null;
  /** From 1, ascending. */
  done: number[];
}

export type Ticked = { ok: true } | { ok: false; why: "no-items" | "out-of-range" | "already" };

export function itemsOf(names?: readonly unknown[] | null, count?: number | null): TaskItems {
  const { maxItems, itemChars } = JOB_LIMITS;
  const kept = (names ?? [])
    .map((name) => scrub(name, itemChars))
    .filter(Boolean)
    .slice(0, maxItems);
  if (kept.length > 0) return { names: kept, total: kept.length, done: [] };
  const isCounted = Number.isInteger(count) && Number(count) > 0;
  return { names: null, total: isCounted ? Math.min(Number(count), maxItems) : null, done: [] };
}

export function readItems(value: unknown): TaskItems {
  const { names, total, done } = isRecord(value) ? value : ({} as UnknownRecord);
  const items = itemsOf(Array.isArray(names) ? names : null, isNumber(total) ? total : null);
  const most = items.total ?? 0;
  const ticked = Array.isArray(done) ? done : [];
  const isItem = (item: unknown) =>
    Number.isInteger(item) && Number(item) > 0 && Number(item) <= most;
  return { ...items, done: ascending(ticked.filter(isItem)) };
}

/** Counts from 1. A ticked item stays ticked. */
export function tickItem(items: TaskItems, item: number): Ticked {
  if (items.total === null) return { ok: false, why: "no-items" };
  if (!Number.isInteger(item) || item < 1 || item > items.total)
    return { ok: false, why: "out-of-range" };
  if (items.done.includes(item)) return { ok: false, why: "already" };
  items.done = ascending([...items.done, item]);
  return { ok: true };
}

/** The user can have changed the list. What was done of the earlier one is found again by its name. */
export function withEarlierTicks(items: TaskItems, earlier: TaskItems): TaskItems {
  const { names, total } = items;
  if (!names || !earlier.names)
    return total === earlier.total ? { ...items, done: earlier.done } : items;
  const ticked = new Set(earlier.done.map((item) => earlier.names?.[item - 1]));
  return { ...items, done: names.flatMap((name, at) => (ticked.has(name) ? [at + 1] : [])) };
}

const ascending = (items: readonly number[]): number[] =>
  [...new Set(items)].toSorted((a, b) => a - b);
