/**
 * NAME     lift: moves ink above the teach cursor while it is drawn
 * PURPOSE  Nothing that Moxel draws is hidden behind the character's own body.
 * SCOPE    Exports liftAbove.
 */
import { makeSvg } from "#page/lib/dom/make.ts";

const STROKE_GROUPS = ".moxel-target-shape, .moxel-cursor-arrow";

/** Returns a function that puts everything back where it was. */
export function liftAbove(inks: readonly Element[], cursorLayer: SVGElement): () => void {
  const groups = new Set(
    inks.map((el) => (el.parentElement?.matches(STROKE_GROUPS) ? el.parentElement : el)),
  );
  const homes = [...groups]
    .filter((group) => group.parentNode && !cursorLayer.contains(group))
    .map((group) => ({ group, parent: group.parentNode, next: group.nextSibling }));
  if (homes.length === 0) return () => {};
  const lifted = makeSvg(document, "g", { class: "moxel-lifted" }, ...homes.map((it) => it.group));
  cursorLayer.append(lifted);
  return () => {
    // Last first, because a group's next sibling may have been lifted too.
    for (const { group, parent, next } of homes.toReversed()) {
      parent?.insertBefore(group, next?.parentNode === parent ? next : null);
    }
    lifted.remove();
  };
}
