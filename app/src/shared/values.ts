/**
 * NAME     values: checks, converts and compares plain values
 * PURPOSE  Readers of outside input validate each field before they use it, and never throw on it.
 * SCOPE    Type guards, toText, parseRecord, isSameData and sha256. All are pure, so gates may use them.
 * NOTES    Node's modules are imported whole, so that this file also loads in tests that run in Chromium.
 */
import crypto from "node:crypto";
import util from "node:util";
import { isRecord, type UnknownRecord } from "#page/lib/common/records.ts";

export { isRecord, recordOf, recordsIn, type UnknownRecord } from "#page/lib/common/records.ts";
export { toText } from "#page/lib/common/to-text.ts";

/** True for a finite number. */
export function isNumber(value: unknown): value is number {
  return Number.isFinite(value);
}

/** True for a safe integer that is zero or more. */
export function isCount(value: unknown): value is number {
  return Number.isSafeInteger(value) && Number(value) >= 0;
}

export function isPositiveCount(value: unknown): value is number {
  return isCount(value) && value > 0;
}

/** Parses JSON that holds an object. Returns null for any other text. */
export function parseRecord(text: string): UnknownRecord | null {
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}

/** Deep equality. The order of an object's fields is ignored, that of an array's items is not. */
export function isSameData(a: unknown, b: unknown): boolean {
  return util.isDeepStrictEqual(a, b);
}

/** Returns the digest as 64 lower-case hexadecimal characters. */
export function sha256(data: string | Uint8Array): string {
  return crypto.createHash("sha256").update(data).digest("hex");
}
