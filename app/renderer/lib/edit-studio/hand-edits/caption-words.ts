/**
 * NAME     caption-words: corrects the words of a caption
 */
import { changeOf, diffSpan, heldBy, ownWords, type Pending, put } from "./changes.ts";
import type { CaptionBlock, HandEditModel } from "./model.ts";

/** The longest word that a caption takes, in characters. */
const MAX_WORD = 40;

export type WordsRefusal = "none" | "count" | "long" | "busy";
/** `full`: the main process takes no more changes at once. */
export type StepRefusal = WordsRefusal | "not-offered" | "full";

/** `text` is taken as typed: a text that the caption can't take is refused, never altered. */
export function captionStep(
  model: HandEditModel,
  pending: Pending,
  { caption, text }: { caption: CaptionBlock; text: string },
): { ok: true; pending: Pending } | { ok: false; why: WordsRefusal } {
  const { id, n, words } = caption;
  if (!model.editable || n === null) return { ok: false, why: "none" };
  const own = ownWords(model, words);
  const tokens = text.split(/\s+/u).filter(Boolean);
  if (tokens.length !== own.length) return { ok: false, why: "count" };
  if (tokens.some((token) => Array.from(token).length > MAX_WORD))
    return { ok: false, why: "long" };
  const span = diffSpan(own, tokens);
  if (!span) return { ok: true, pending: put(pending, id, null) };
  const held = heldBy(model, pending, id);
  if (words.slice(span.first, span.last + 1).some((word) => held.has(word)))
    return { ok: false, why: "busy" };
  return { ok: true, pending: put(pending, id, { key: id, kind: "caption", id, tokens }) };
}

/** The caption's words as they would read. */
export function wordsOf(
  model: HandEditModel,
  pending: Pending,
  { id, text, n, words }: CaptionBlock,
): string {
  if (!model.editable || n === null) return text;
  return (changeOf(pending, "caption", id)?.tokens ?? ownWords(model, words)).join(" ");
}
