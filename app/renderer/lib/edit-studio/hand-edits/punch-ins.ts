/**
 * NAME     punch-ins: moves a punch-in to an earlier or a later word
 */
import { changeOf, heldBy, type Pending, put } from "./changes.ts";
import type { HandEditModel, PunchItem } from "./model.ts";

/** Null when the press isn't offered. */
export function punchStep(
  model: HandEditModel,
  pending: Pending,
  { punch, by }: { punch: PunchItem; by: 1 | -1 },
): Pending | null {
  const { id, word: own, move } = punch;
  if (!model.editable || !move || own === null || model.cap <= 1) return null;
  const held = heldBy(model, pending, id);
  let word = (changeOf(pending, "punch", id)?.word ?? own) + by;
  for (; model.words[word]; word += by) {
    if (word === own) return put(pending, id, null);
    if (model.words[word]?.punch && !held.has(word))
      return put(pending, id, { key: id, kind: "punch", id, word });
  }
  return null;
}
