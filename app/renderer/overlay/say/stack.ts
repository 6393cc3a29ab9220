/**
 * NAME     stack: the one column of cards beside him
 * PURPOSE  every card has a key, and what the main process knows of it a nonce; both stand on the card itself
 * SCOPE    the stack's element and its items, for the pieces of this folder
 */
import type { Box } from "#page/lib/common/geometry.ts";
import { make } from "#page/lib/dom/make.ts";

/** Nearest to him comes last. */
const ORDER = ["local:tape", "work:", "local:hint", "local:run", "local:note", "card"];

let stack: HTMLElement | null = null;

/** Made with the first card, and again when something took it off the page. */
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
/** Empty for the overlay's own balloons, which the main process never hears of. */
export const nonceOf = (item: HTMLElement): string => item.dataset["nonce"] ?? "";

export function itemFor(key: string): HTMLElement | undefined {
  return sayItems().find((item) => keyOf(item) === key);
}

/** In place of the item with its key, else at its place in the order. */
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

/** Whole window points, by the layout alone: a card that is popping in counts where it comes to rest. */
export function layoutBox(element: HTMLElement): Box {
  let [x, y] = [0, 0];
  for (let at: Element | null = element; at instanceof HTMLElement; at = at.offsetParent) {
    x += at.offsetLeft - (at === element ? 0 : at.scrollLeft);
    y += at.offsetTop - (at === element ? 0 : at.scrollTop);
    if (at === stack) break;
  }
  return { x, y, w: element.offsetWidth, h: element.offsetHeight };
}

/** What a tall stack shows of itself; null while all of it can be seen. */
export function viewBoxOf(): Box | null {
  return stack?.classList.contains("is-tall") ? layoutBox(stack) : null;
}
