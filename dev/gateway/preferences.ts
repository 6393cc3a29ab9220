/**
 * NAME     preferences: what an account carries from computer to computer
 * PURPOSE  an upload changes the keys it names and nothing else
 * SCOPE    mergePreferences
 */
import { isRecord } from "./exchange.ts";
import { Refused } from "./refusals.ts";

/** Of these only some fields travel, so the others stay as they were. */
const BY_FIELD = new Set(["account", "talk", "voice", "tts"]);

export function mergePreferences(
  kept: Readonly<Record<string, unknown>>,
  sent: Readonly<Record<string, unknown>>,
): Record<string, unknown> {
  // The store behind the real gateway takes neither; one such text refuses the whole upload.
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
