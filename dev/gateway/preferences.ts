/**
 * NAME     preferences: the preferences that an account syncs between computers
 * PURPOSE  An upload changes only the keys that it names.
 * SCOPE    mergePreferences
 */
import { isRecord } from "#main/shared/values.ts";
import { Refused } from "./refusals.ts";

/** Only some fields of these are synced, so they are merged field by field. */
const BY_FIELD = new Set(["account", "talk", "voice", "tts"]);

export function mergePreferences(
  kept: Readonly<Record<string, unknown>>,
  sent: Readonly<Record<string, unknown>>,
): Record<string, unknown> {
  // The real gateway's store accepts neither, and one such text refuses the whole upload.
  if (!isStorable(sent)) throw new Refused("invalid_request", { problems: ["a broken character"] });
  const merged = new Map(Object.entries(kept));
  for (const [key, value] of Object.entries(sent)) {
    const before = merged.get(key);
    const joins = BY_FIELD.has(key) && isRecord(before) && isRecord(value);
    merged.set(key, joins ? { ...before, ...value } : value);
  }
  return Object.fromEntries(merged);
}

function isStorable(value: unknown): boolean {
  if (typeof value === "string") return !value.includes("\0") && !/\p{Surrogate}/u.test(value);
  return typeof value !== "object" || value === null || Object.values(value).every(isStorable);
}
