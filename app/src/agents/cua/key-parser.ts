/**
 * NAME     key-parser: parses a key chord in any spelling into one canonical form
 * PURPOSE  Every component must read a chord the same way. An unknown spelling is rejected, never guessed.
 * SCOPE    Exports gateSpec for the gates, splitKeys for parsers with their own key tables, and typesCharacter for
 *          whatever is kept or shown.
 * NOTES    On Windows ctrl is parsed as cmd, because both press Ctrl there and the chord rules are written for cmd. A
 *          capital letter implies Shift: Command with "D" is Command-Shift-D, which sends in Mail.
 */
import { KEY_NAMES, MOD_NAMES, MOD_ORDER, runningColumn } from "./key-table.ts";
import type { KeyColumn, Modifier } from "./key-table.ts";

/** Splits a chord into key names ("⇧⌘D" has three). Returns null when a name is empty ("cmd++"). */
export function splitKeys(text: string): string[] | null {
  const words = text
    .replace(/([⌘⌃⌥⇧⊞])\s*(?:\+\s*)?(?=\S)/gu, "$1+")
    .split("+")
    .map((word) => word.trim());
  return words.every((word) => word !== "") ? words : null;
}

export function gateSpec(keys: unknown, column: KeyColumn = runningColumn()): string | null {
  if (typeof keys !== "string" || keys.length > 64) return null;
  const words = splitKeys(keys.normalize("NFKC"));
  if (!words) return null;
  const mods = new Set<Modifier>();
  const rest: string[] = [];
  for (const given of words) {
    const word = given.toLowerCase();
    const mod = MOD_NAMES.get(word);
    const key = KEY_NAMES.get(word);
    if (mod) mods.add(mod === "ctrl" && column === "win" ? "cmd" : mod);
    else if (key) rest.push(key);
    else return null;
    if (/^[A-Z]$/u.test(given)) mods.add("shift");
  }
  if (rest.length > 1) return null;
  return [...MOD_ORDER.filter((mod) => mods.has(mod)), ...rest].join("+");
}

/** They make no character. */
const NAMED_KEYS: ReadonlySet<string | undefined> = new Set([
  ..."return enter tab escape delete forwarddelete up down left right pageup pagedown home end".split(
    " ",
  ),
  ...Array.from({ length: 12 }, (_, i) => `f${i + 1}`),
]);

/** Such keys, noted down one by one, would spell out a password. */
export function typesCharacter(spec: string): boolean {
  const held = spec.toLowerCase().split("+");
  const key = held.pop();
  return !held.includes("cmd") && !held.includes("ctrl") && !NAMED_KEYS.has(key);
}
