/**
 * NAME     key-parser: a key chord in any spelling, read into the one form everything else compares
 * PURPOSE  a spelling reads the same everywhere or is refused everywhere, never guessed
 * SCOPE    gateSpec for the gates, splitKeys for parsers with key tables of their own
 * NOTES    on Windows ctrl reads as cmd: both press Ctrl there, and every chord rule is written for cmd. A capital letter
 *          is typed with Shift, and so read with it: Command and "D" in Mail is no Command-D but its Send
 */
import { KEY_NAMES, MOD_NAMES, MOD_ORDER, runningColumn } from "./key-table.ts";
import type { KeyColumn, Modifier } from "./key-table.ts";

/** The words of a chord, "⇧⌘D" being three; null when one of them is empty ("cmd++"). */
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
