/**
 * NAME     ops: the changes made by hand as the main process takes them
 * NOTES    The main process gives each change its own reason. The texts here never reach the engine.
 */
import { diffSpan, ownWords, type Pending, type PendingChange, trimmed } from "./changes.ts";
import { regained } from "./edges.ts";
import type { HandEditModel, HandItem } from "./model.ts";

export type HandOp =
  | { op: "cut_words"; first: number; last: number; why: string }
  /** Without an `edit`, it only protects the stretch from later changes. */
  | { op: "lock"; range: { from: number; to: number }; why: string; edit?: "cut" | "keep" }
  | { op: "caption_fix"; caption: number; from: string; to: string }
  | { op: "zoom_remove"; id: string }
  | { op: "zoom_add"; word: number; scale: number };

const LOCK_WHY = "your change";
const TRIM_WHY = "trimmed by hand";

const lock = (from: number, to: number, edit?: "cut" | "keep"): HandOp => ({
  op: "lock",
  range: { from, to },
  why: LOCK_WHY,
  ...(edit && { edit }),
});

export const opsOf = (model: HandEditModel, pending: Pending): HandOp[] =>
  pending.flatMap((change) => {
    const item = model.byId.get(change.id);
    return item ? opsOfOne(model, change, item) : [];
  });

function opsOfOne(model: HandEditModel, change: PendingChange, item: HandItem): HandOp[] {
  if (change.kind === "edge" && item.kind === "clip") {
    const { edge, steps } = change;
    const range = regained(model, item, edge, steps);
    return range ? [lock(range.from, range.to, "keep")] : trim(model, trimmed(item, edge, steps));
  }
  if (change.kind === "restore" && item.kind === "cut") {
    const { from_s, to_s } = item;
    return from_s === null || to_s === null ? [] : [lock(from_s, to_s, "keep")];
  }
  if (change.kind === "punch" && item.kind === "punch") {
    const { word } = change;
    const to = model.words[word];
    const scale = Math.min(
      item.scale !== null && item.scale > 1 ? item.scale : Infinity,
      model.cap,
    );
    if (!to) return [];
    return [
      { op: "zoom_remove", id: item.id },
      { op: "zoom_add", word, scale },
      lock(to.start, to.end), // keeps it there in later changes
    ];
  }
  if (change.kind === "caption" && item.kind === "caption" && item.n !== null) {
    const own = ownWords(model, item.words);
    const span = diffSpan(own, change.tokens);
    const said = (words: readonly string[]) =>
      span ? words.slice(span.first, span.last + 1).join(" ") : "";
    if (!span) return [];
    return [{ op: "caption_fix", caption: item.n, from: said(own), to: said(change.tokens) }];
  }
  return [];
}

/** Words that can't go by themselves go with the stretch that they are said in. */
function trim({ words }: HandEditModel, taken: readonly number[]): HandOp[] {
  const [first, last] = [taken[0], taken.at(-1)];
  if (first === undefined || last === undefined) return [];
  const from = words[first]?.start ?? 0;
  const to = words[last]?.end ?? 0;
  const isRun = last - first === taken.length - 1;
  if (!isRun || !taken.every((word) => words[word]?.trim)) return [lock(from, to, "cut")];
  return [{ op: "cut_words", first, last, why: TRIM_WHY }, lock(from, to)];
}
