/**
 * NAME     format-keys: shows a key chord as the user's system writes it
 * PURPOSE  The plan card in the main window and the cards of the main process show the same words.
 * SCOPE    Exports formatKeys, and the table that it reads. The main process sends the running system's table.
 */
export interface KeyWordsTable {
  os: "mac" | "win";
  /** The order in which the system shows modifiers. */
  order: string[];
  /** Each modifier's label. */
  mods: Record<string, string>;
  /** Every spelling of a modifier, and its canonical name. */
  names: Record<string, string>;
  /** What macOS shows for a key after modifiers. */
  keyGlyph: Record<string, string>;
  keyWord: Record<string, string>;
}

/** Formats a key spec: "cmd+return" is "⌘↩" on macOS and "Ctrl+Enter" on Windows. */
export function formatKeys(spec: string | null, table: KeyWordsTable): string {
  const words = (spec ?? "")
    .toLowerCase()
    .split("+")
    .map((word) => word.trim())
    .filter(Boolean);
  const held = new Set(words.map((word) => own(table.names, word)));
  const keys = words.filter((word) => !own(table.names, word));
  const labels = table.order
    .filter((mod) => held.has(mod))
    .map((mod) => own(table.mods, mod) ?? "");
  const wordOf = (key: string) => own(table.keyWord, key) ?? key.toUpperCase();

  if (table.os === "win") return [...new Set(labels), ...keys.map(wordOf)].join("+");
  const mods = labels.join("").trim();
  const shown = keys.map((key) => (mods ? own(table.keyGlyph, key) : null) ?? wordOf(key));
  return mods + (mods.endsWith("fn") && keys.length > 0 ? " " : "") + shown.join(" ");
}

/** A spec can hold any word, such as "constructor". */
function own(table: Record<string, string>, word: string): string | undefined {
  return Object.hasOwn(table, word) ? table[word] : undefined;
}
