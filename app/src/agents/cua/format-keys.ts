/**
 * NAME     format-keys: shows keys to the user in the running system's words
 * PURPOSE  Step labels and cards name a chord as the user's keyboard does.
 * SCOPE    Exports keysText, modsText and keyWordsTable. Only for display: whether a step commits something is read from
 *          its key spec.
 */
import { formatKeys, type KeyWordsTable } from "#page/lib/common/format-keys.ts";
import { gateSpec } from "./key-parser.ts";
import {
  KEY_GLYPH,
  KEY_WORD,
  LABEL_ORDER,
  MOD_LABEL,
  MOD_NAMES,
  runningColumn,
} from "./key-table.ts";
import type { KeyColumn } from "./key-table.ts";

export { formatKeys, type KeyWordsTable };

/** Returns an empty string for keys that the parser cannot read. */
export function keysText(keys: unknown, column: KeyColumn = runningColumn()): string {
  return formatKeys(gateSpec(keys, column), keyWordsTable(column));
}

/** Labels modifiers given in any spelling. Unknown ones are left out. */
export function modsText(mods: readonly string[], column: KeyColumn = runningColumn()): string {
  const held = new Set(mods.map((mod) => MOD_NAMES.get(mod.trim().toLowerCase())));
  const labels = LABEL_ORDER[column]
    .filter((mod) => held.has(mod))
    .map((mod) => MOD_LABEL[column][mod]);
  return column === "win" ? [...new Set(labels)].join("+") : labels.join("").trim();
}

/** The column as plain data, so that it can be sent to a page. */
export function keyWordsTable(column: KeyColumn = runningColumn()): KeyWordsTable {
  return {
    os: column,
    order: [...LABEL_ORDER[column]],
    mods: { ...MOD_LABEL[column] },
    names: Object.fromEntries(MOD_NAMES),
    keyGlyph: column === "mac" ? { ...KEY_GLYPH } : {},
    keyWord: { ...KEY_WORD[column] },
  };
}
