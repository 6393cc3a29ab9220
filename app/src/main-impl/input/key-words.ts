/**
 * NAME     key-words: the notices shown when the global keys do not work
 * PURPOSE  Each names the keys and the remedy. The helper's own messages are never shown.
 * SCOPE    Exports keyWord, which returns undefined for a problem that the system cannot have.
 */
import type { Platform } from "#main/platform/types.ts";
import type { WordId } from "#page/lib/words/word-table.ts";
import { Words } from "#page/lib/words/words.ts";

export type KeyTrouble = Extract<WordId, `notice.keys-${string}`>;

export function keyWord(trouble: KeyTrouble, system: Platform["id"]): string | undefined {
  const platform = system === "windows" ? "windows" : "mac";
  return Words.shown(trouble, platform) ? Words.say(trouble, platform) : undefined;
}
