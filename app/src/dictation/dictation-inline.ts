/**
 * NAME     dictation-inline: folds spoken punctuation inside an utterance
 * PURPOSE  "hello comma world period" is typed as "hello, world." without a model call.
 * SCOPE    segmentInline, INLINE.
 * NOTES    Only unambiguous triggers fold. A trigger that carries its own punctuation ("period.") stays a word.
 */
import { toText } from "#main/shared/values.ts";
import { COMMANDS, type CommandRow } from "./dictation-commands.ts";

/** Marks that attach to the preceding word. */
const ATTACH_LEFT = [".", ",", "?", "!", ":", ";", "…"];
const MAX_PHRASE = 3;
/** After an article, a punctuation word is a noun: "a period of time". */
const ARTICLE = /^(?:an?|the)$/i;

/** Maps each spoken phrase to its replacement. */
export const INLINE: ReadonlyMap<string, string> = new Map(
  COMMANDS.flatMap((row) => {
    const typed = foldOf(row);
    return typed ? row.triggers.map((said): [string, string] => [said, typed]) : [];
  }),
);

function foldOf(row: CommandRow): string | null {
  if (row.action === "newline") return "\n";
  if (row.action === "new-paragraph") return "\n\n";
  return row.action === "insert-char" && ATTACH_LEFT.includes(row.char) ? row.char : null;
}

export function segmentInline(raw: unknown): { text: string; hadInline: boolean } {
  const given = toText(raw);
  const words = typeof raw === "string" ? raw.split(/\s+/).filter(Boolean) : [];
  let text = "";
  let hadInline = false;
  for (let at = 0; at < words.length;) {
    const fold = foldAt(words, at);
    const isNoun = fold && ATTACH_LEFT.includes(fold.typed) && ARTICLE.test(words[at - 1] ?? "");
    if (fold && !isNoun) {
      text = text.replace(/ +$/, "") + fold.typed;
      hadInline = true;
      at += fold.length;
    } else {
      // Keep the whole phrase, or the "colon" of "a semi colon" would fold on its own.
      const kept = words.slice(at, at + (fold?.length ?? 1));
      text += (text === "" || text.endsWith("\n") ? "" : " ") + kept.join(" ");
      at += kept.length;
    }
  }
  return hadInline ? { text, hadInline } : { text: given, hadInline };
}

/** Returns the longest phrase that folds at this position. */
function foldAt(words: readonly string[], at: number): { typed: string; length: number } | null {
  for (let length = Math.min(MAX_PHRASE, words.length - at); length > 0; length--) {
    const said = words
      .slice(at, at + length)
      .join(" ")
      .toLowerCase();
    const typed = INLINE.get(said);
    if (typed) return { typed, length };
  }
  return null;
}
