/**
 * NAME     helper-keys: which chords the input helper can press
 */
import { KEYSPEC_RE } from "#main/editing/catalog/record/key-chords.ts";
import { isRecord } from "#main/shared/values.ts";

/**
 * Decides which chords the helper can press. keyPressable takes the last part of a well-formed
 * chord and looks for it in the base list. Failing that, it looks in the ext list, which counts
 * once slashProven finds "keys-ext" in the caps.
 */
const list = (keys: string): ReadonlySet<string> => new Set(keys.split(" "));

/** Builds with "keys-ext" also press the second list. */
export const HELPER_KEYS = {
  base: list(
    "a b c d e f g h i j k l m n o p q r s t u v w x y z 0 1 2 3 4 5 6 7 8 9 " +
      "return tab space escape delete up down left right",
  ),
  ext: list(
    "forwarddelete pageup pagedown home end f1 f2 f3 f4 f5 f6 f7 f8 f9 f10 f11 f12 comma period slash minus equal " +
      "semicolon apostrophe bracketleft bracketright backslash grave",
  ),
} as const;

export const HELP_SEARCH_KEYS = "cmd+shift+slash";
export const GO_TO_KEYS = "cmd+shift+g";

/** The helper's own answer, or its list. */
export type HelperCaps = readonly string[] | { ok: true; caps: readonly string[] };

/**
 * A bare list and `{ ok: true, caps }` are both read; a record whose `ok` isn't true is no array,
 * so it proves nothing.
 */
export function slashProven(caps: unknown): boolean {
  const words = isRecord(caps) && caps["ok"] === true ? caps["caps"] : caps;
  return Array.isArray(words) && words.includes("keys-ext");
}

export function keyPressable(keys: unknown, caps: unknown): keys is string {
  if (typeof keys !== "string" || !KEYSPEC_RE.test(keys)) return false;
  // "cmd+shift+slash" gives "slash", an ext key; "cmd+shift+g" gives "g", a base key.
  const key = keys.split("+").at(-1) ?? "";
  return HELPER_KEYS.base.has(key) || (slashProven(caps) && HELPER_KEYS.ext.has(key));
}
