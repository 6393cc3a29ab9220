/**
 * NAME     carry: takes the changes that wait over to another version of the edit
 * PURPOSE  A version that was asked for in words can open while changes made by hand wait.
 * NOTES    Items have other ids there. A change fits if its item is still there with the same words, and if it would
 *          do the same. Any other is left out.
 */
import { captionStep, type StepRefusal } from "./caption-words.ts";
import { changeOf, type Pending, type PendingChange } from "./changes.ts";
import { edgeStep, restoreStep } from "./edges.ts";
import type { HandEditModel, HandItem } from "./model.ts";
import { opsOf } from "./ops.ts";
import { punchStep } from "./punch-ins.ts";

/** Words typed into a caption. `refused`: why they are no change yet. */
interface Typed {
  id: string;
  text: string;
  refused: StepRefusal | null;
}

export function carry(
  from: HandEditModel,
  to: HandEditModel,
  { pending, typed }: { pending: Pending; typed: Typed | null },
): { pending: Pending; typed: Typed | null } {
  const items = new Map([...to.byId.values()].map((item) => [contentOf(to, item), item]));
  const sameItem = (id: string) => {
    const item = from.byId.get(id);
    return item && items.get(contentOf(from, item));
  };

  let kept: Pending = [];
  for (const change of pending) {
    const item = sameItem(change.id);
    const next = item && repeat(to, kept, item, change);
    const added = next?.at(-1);
    if (next && added && effectOf(to, added) === effectOf(from, change)) kept = next;
  }

  const caption = typed && sameItem(typed.id);
  if (!typed || caption?.kind !== "caption") return { pending: kept, typed: null };
  const { id } = caption;
  if (!typed.refused) return { pending: kept, typed: { ...typed, id } };
  // There may be room for them now.
  const taken = captionStep(to, kept, { caption, text: typed.text });
  if (taken.ok) return { pending: taken.pending, typed: null };
  return { pending: kept, typed: { ...typed, id, refused: taken.why } };
}

/** The same for an item in all versions. */
function contentOf({ words }: HandEditModel, item: HandItem): string {
  const said = (indexes: readonly number[]) =>
    indexes.map((index) => [index, words[index]?.w, words[index]?.start]);
  switch (item.kind) {
    case "clip":
    case "caption":
      return JSON.stringify([item.kind, said(item.words)]);
    case "cut":
      return JSON.stringify([item.kind, item.from_s, item.to_s]);
    case "punch":
      return JSON.stringify([item.kind, said(item.word === null ? [] : [item.word])]);
  }
}

/** The engine numbers captions and punch-ins anew in each version. */
const effectOf = (model: HandEditModel, change: PendingChange): string =>
  JSON.stringify(opsOf(model, [change]), (name, value: unknown) =>
    name === "caption" || name === "id" ? undefined : value,
  );

/** Makes a change again, by the presses that made it. Null when one of them isn't offered. */
function repeat(
  model: HandEditModel,
  pending: Pending,
  item: HandItem,
  change: PendingChange,
): Pending | null {
  let next: Pending | null = pending;
  if (change.kind === "edge" && item.kind === "clip") {
    const { edge, steps } = change;
    const by = steps > 0 ? 1 : -1;
    for (let n = 0; next && n !== steps; n += by)
      next = edgeStep(model, next, { clip: item, edge, by });
    return next;
  }
  if (change.kind === "punch" && item.kind === "punch") {
    const by = change.word > (item.word ?? 0) ? 1 : -1;
    do next = punchStep(model, next, { punch: item, by });
    while (next && changeOf(next, "punch", item.id)?.word !== change.word);
    return next;
  }
  if (change.kind === "restore" && item.kind === "cut") return restoreStep(model, pending, item);
  if (change.kind !== "caption" || item.kind !== "caption") return null;
  const taken = captionStep(model, pending, { caption: item, text: change.tokens.join(" ") });
  return taken.ok ? taken.pending : null;
}
