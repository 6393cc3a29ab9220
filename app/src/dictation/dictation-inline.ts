/**
 * NAME     dictation-inline: spoken punctuation inside a sentence
 * PURPOSE  "hello comma world period" is typed as "hello, world.", at once and without a model
 * SCOPE    segmentInline, INLINE
 * NOTES    only what can hardly be meant as a word folds; a word that the recogniser gave a mark of its own stays a word
 */
import { toText } from "#main/shared/values.ts";
import { COMMANDS, type CommandRow } from "./dictation-commands.ts";

/** Marks that lean on the word before them. */
const ATTACH_LEFT = [".", ",", "?", "!", ":", ";", "…"];
const MAX_PHRASE = 3;

/** What is said, and what is typed for it. */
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
    if (fold) {
      text = text.replace(/ +$/, "") + fold.typed;
      hadInline = true;
      at += fold.length;
    } else {
      text += (text === "" || text.endsWith("\n") ? "" : " ") + words[at];
      at++;
    }
  }
  return hadInline ? { text, hadInline } : { text: given, hadInline };
}

/** The longest phrase that folds here. */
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
