/**
 * NAME     values: small values that the whole view model writes the same way
 */
import type { StudioContext } from "../sections/contract.ts";
import { clock } from "../text.ts";

/** Holds more than spaces. */
export const isText = (value: unknown): value is string =>
  typeof value === "string" && value.trim() !== "";

export const joined = (bits: readonly unknown[]): string => bits.filter(isText).join(" · ");

export const hundredths = (value: number): number => Math.round(value * 100) / 100;

export const plural = (n: number, one: string, many: string): string =>
  `${n} ${n === 1 ? one : many}`;

export const positive = (value: unknown): number | null =>
  typeof value === "number" && Number.isFinite(value) && value > 0 ? value : null;

/** The recording's length in seconds. */
export const durationOf = (source: StudioContext["source"]): number | null =>
  positive(source?.duration_s);

/** "8:21" or "1:02:03" */
export const lengthOf = clock;

export function versionOf(record: { version?: unknown } | null | undefined): number | null {
  const version = record?.version;
  return Number.isInteger(version) ? positive(version) : null;
}

/** Frames a second, from "25" or "30000/1001". */
export function rateOf(source: StudioContext["source"]): number | null {
  const [num = NaN, den = 1] = String(source?.fps ?? "")
    .split("/")
    .map(Number);
  return positive(num / den);
}

/** Choices may be records: these are equal when they hold the same. */
export const isSame = (a: unknown, b: unknown): boolean =>
  JSON.stringify(a ?? null) === JSON.stringify(b ?? null);
