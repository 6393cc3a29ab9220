/**
 * NAME     controls: back, how far, next, and the name of the step
 * PURPOSE  The user can move through the steps manually at any time.
 * SCOPE    renderWalkControls
 */
import { DOUBLE_CLICK_MS } from "#page/lib/common/double-click.ts";
import { make } from "#page/lib/dom/make.ts";
import { placeBottomStack } from "../caption/bottom-stack.ts";
import { pieces } from "../registry.ts";
import { sceneRoot } from "../page-state.ts";

let lastPressAt = -Infinity;

interface Presses {
  back: () => void;
  next: () => void;
  done: () => void;
}

/** `index`: from 0. `title` stays up for the whole step, also after its line has been spoken. */
export function renderWalkControls(
  { index, total, title }: { index: number; total: number; title: string },
  presses: Presses,
): void {
  const isLast = index >= total - 1;
  const button = (name: string, words: string, press: () => void): HTMLButtonElement => {
    const made = make(
      document,
      "button",
      { type: "button", id: name, class: `moxel-tape-ctl ${name}` },
      words,
    );
    made.addEventListener("click", () => {
      const now = performance.now();
      // the second half of a double-click was meant for the previous step
      if (now - lastPressAt < DOUBLE_CLICK_MS) return;
      lastPressAt = now;
      press();
    });
    return made;
  };
  const back = button("moxel-walk-back", "‹ Back", presses.back);
  back.disabled = index <= 0;
  const bar = make(
    document,
    "div",
    { class: "moxel-walk-controls" },
    back,
    make(document, "span", { class: "moxel-walk-count" }, `${index + 1} / ${total}`),
    button("moxel-walk-next", isLast ? "Done" : "Next ›", isLast ? presses.done : presses.next),
    title ? make(document, "div", { class: "moxel-overlay-step" }, title) : null,
  );
  const old = sceneRoot().querySelector(".moxel-walk-controls");
  if (old) old.replaceWith(bar);
  else sceneRoot().append(bar);
  placeBottomStack();
  pieces.reportControls?.();
  bar.addEventListener("animationend", () => pieces.reportControls?.()); // where it came to rest
}
