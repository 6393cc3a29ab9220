/**
 * NAME     scenery: puts a state's motion, props and floaters on a drawing, and takes them off
 * PURPOSE  Keeps the day's state machine free of markup.
 * SCOPE    Exports Scenery and hostOf.
 */
import { type DayState, MOUNTS } from "../art/activity.ts";
import { type ClayPart, clayPalette, type SkinOptions, watchClay } from "./clay.ts";
import { adoptMotion, FLOATERS, HELD } from "./library.ts";

/** Returns the group that a mount names, or null. */
export function hostOf(drawing: Element | null | undefined, mount: string): Element | null {
  // Text that is not a known mount stops here and never reaches the selector, where odd characters
  // would make querySelector throw.
  if (!MOUNTS.some((known) => known === mount)) return null;
  const [side, layer] = mount.split(":");
  // The part after the colon picks the layer: "r:back" would give .moxel-grip-r-back, and "r:"
  // with another layer .moxel-grip-r.
  const group = layer ? `grip-${side}${layer === "back" ? "-back" : ""}` : mount;
  return drawing?.querySelector?.(`.moxel-${group}`) ?? null;
}

/**
 * Keeps no list of what it mounted: clear() finds props, floaters and motion classes again by
 * their names in the page.
 */
export class Scenery {
  readonly box: Element;
  readonly drawing: Element;
  readonly #options: SkinOptions;
  #stopWatchingClay: (() => void) | null = null;

  constructor(box: Element, drawing: Element, options: SkinOptions) {
    this.box = box;
    this.drawing = drawing;
    this.#options = options;
  }

  held(): Element[] {
    return [...this.drawing.querySelectorAll(".moxel-held")];
  }

  floaters(): Element[] {
    return [...this.box.querySelectorAll(".mw-fl")];
  }

  /** With `reuse`, the state's props are still in Moxel's hands. */
  mount(state: DayState, reuse: boolean): void {
    adoptMotion(this.box.ownerDocument, state);
    this.box.classList.add(`mw-m-${state.motion}`);
    if (!reuse) this.#mountProps(state);
    this.box.insertAdjacentHTML("beforeend", FLOATERS.get(state.floaters ?? "") ?? "");
  }

  clear(keepHeld: boolean): void {
    // The prefix catches a motion of whatever state was mounted, while a class such as mw-still
    // stays.
    const motions = [...this.box.classList].filter((name) => name.startsWith("mw-m-"));
    this.box.classList.remove(...motions, "mw-leaving", "mw-entering");
    for (const floater of this.floaters()) floater.remove();
    // Kept props keep their clay watcher too. The next mount() then needs `reuse`, or it appends a
    // second set beside them.
    if (keepHeld) return;
    this.#stopWatchingClay?.();
    this.#stopWatchingClay = null;
    for (const group of this.held()) group.remove();
  }

  #mountProps(state: DayState): void {
    const parts = HELD.get(state.held ?? "") ?? [];
    // One part with clay is enough to give every skinned part the palette; without one, each part
    // shows its plain svg.
    const palette = parts.some(({ clay }) => clay) ? clayPalette(this.#options) : null;
    const clayParts: ClayPart[] = [];
    for (const part of parts) {
      const host = hostOf(this.drawing, part.at);
      if (!host) continue;
      // The SVG namespace is needed twice: for the group to be drawn, and for innerHTML to parse
      // its children as SVG.
      const node = host.ownerDocument.createElementNS("http://www.w3.org/2000/svg", "g");
      node.setAttribute("class", "moxel-held");
      node.setAttribute("data-mount", part.at);
      node.innerHTML = palette && part.skinned ? part.skinned(palette) : part.svg;
      host.append(node);
      if (part.clay) clayParts.push({ node, slot: part.clay });
    }
    if (clayParts.length > 0)
      this.#stopWatchingClay = watchClay(this.drawing, clayParts, this.#options);
  }
}
