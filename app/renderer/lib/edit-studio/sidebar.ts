/**
 * NAME     sidebar: the whole edit, then each part of it
 */
import { el, pict } from "./shell/elements.ts";
import type { StudioPage } from "./shell/page-state.ts";
import { leaveItem } from "./timeline/hand-card.ts";
import type { EditorModel, Part } from "./view/index.ts";

/**
 * The order of `parts` matters: the first entry is drawn above the "Parts" heading, and the arrow
 * keys walk the same order.
 */
export function sidebar(page: StudioPage, { parts }: EditorModel): HTMLElement {
  const items = parts.map((part, at) => item(page, part, parts, at));
  const [whole, ...rest] = items;
  return el(
    "nav",
    { class: "ws-side", "aria-label": "Parts of the edit", "data-scroll": "side" },
    whole,
    el("h2", {}, "Parts"),
    rest,
  );
}

/**
 * A current part gets tabindex 0 and the others -1, so Tab stops at the current one and the arrows
 * reach the rest.
 */
function item(page: StudioPage, part: Part, parts: readonly Part[], at: number): HTMLElement {
  const { key, id, title, sub, on, current } = part;
  const made = el(
    "button",
    {
      type: "button",
      class: "ws-part",
      "data-key": key,
      "data-on": String(on),
      "aria-current": current ? "true" : null,
      tabindex: current ? 0 : -1,
    },
    pict(part.icon),
    el("b", {}, title),
    " ",
    el("small", {}, sub),
  );
  made.addEventListener("click", () => selectPart(page, id));
  made.addEventListener("keydown", (event) => {
    // Keys other than the two arrows give undefined here and keep their normal effect.
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!step) return;
    event.preventDefault();
    // There is no wrapping: from index 0, ArrowUp looks up -1, finds nothing and leaves the
    // selection alone.
    const next = parts[at + step];
    if (next) selectPart(page, next.id);
  });
  return made;
}

/** Opens a part in the inspector, and moves the focus to it in the sidebar. */
export function selectPart(page: StudioPage, id: string): void {
  leaveItem(page);
  page.state.part = id;
  page.render();
  // Focus comes after the render, and finds the button only if the part's `key` is `part.` and its
  // id.
  page.focusKey(`part.${id}`);
}
