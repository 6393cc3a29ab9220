/**
 * NAME     stack: the single column of cards beside Moxel
 * PURPOSE  Every card has a key, and those from the main process also a nonce. Both are stored on
 *          the element.
 * SCOPE    the stack's element and its items, for the pieces of this folder
 */
import type { Box } from "#page/lib/common/geometry.ts";
import { make } from "#page/lib/dom/make.ts";

/** The item nearest to Moxel is last. */
const ORDER = ["local:tape", "work:", "local:hint", "local:run", "local:note", "card"];

let stack: HTMLElement | null = null;

/** Created with the first card, and again if it was removed from the page. */
export function ensureStack(whenChanged: () => void): HTMLElement {
  if (stack?.isConnected) return stack;
  const made = make(document, "div", { class: "say-stack", hidden: true });
  document.body.append(made);
  new MutationObserver(whenChanged).observe(made, { childList: true });
  stack = made;
  return made;
}
export function stackElement(): HTMLElement | null {
  return stack?.isConnected ? stack : null;
}

export function sayItems(): HTMLElement[] {
  const children = stackElement()?.children ?? [];
  return [...children].filter((child) => child instanceof HTMLElement);
}
export const keyOf = (item: HTMLElement): string => item.dataset["sayKey"] ?? "";
/** Empty for the overlay's own balloons, which the main process does not know about. */
export const nonceOf = (item: HTMLElement): string => item.dataset["nonce"] ?? "";

export function itemFor(key: string): HTMLElement | undefined {
  return sayItems().find((item) => keyOf(item) === key);
}

/** True while a card waits for an answer. The Stop of a running job is none. */
export function isAsking(): boolean {
  return ["card", "local:run"].some((key) => itemFor(key)?.querySelector(".say-btn"));
}

/** Replaces the item with the same key, or inserts it in order. */
export function putItem(into: HTMLElement, item: HTMLElement, key: string): void {
  item.dataset["sayKey"] = key;
  const old = itemFor(key);
  if (old) return old.replaceWith(item);
  const rank = rankOf(key);
  const next = sayItems().find((other) => rankOf(keyOf(other)) > rank);
  into.insertBefore(item, next ?? null);
}
function rankOf(key: string): number {
  return ORDER.findIndex((start) => key.startsWith(start));
}

/**
 * In whole window points, ignoring transforms: a card that is animating in counts at its final
 * position.
 */
export function layoutBox(element: HTMLElement): Box {
  let [x, y] = [0, 0];
  for (let at: Element | null = element; at instanceof HTMLElement; at = at.offsetParent) {
    x += at.offsetLeft - (at === element ? 0 : at.scrollLeft);
    y += at.offsetTop - (at === element ? 0 : at.scrollTop);
    if (at === stack) break;
  }
  return { x, y, w: element.offsetWidth, h: element.offsetHeight };
}

/** Scrolls a tall stack to the item. One that is taller than the view is read from its start. */
export function scrollToItem(item: HTMLElement): void {
  const view = viewBoxOf();
  if (!view || !stack) return;
  const { y, h } = layoutBox(item);
  const [above, below] = [y - view.y, y + h - (view.y + view.h)];
  if (above < 0 || below > 0) stack.scrollTop += above < 0 || h > view.h ? above : below;
}

/** The visible part of a scrolling stack; null when all of it is visible. */
export function viewBoxOf(): Box | null {
  return stack?.classList.contains("is-tall") ? layoutBox(stack) : null;
}
