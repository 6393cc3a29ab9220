/**
 * NAME     pointer: when the overlay takes clicks
 * PURPOSE  every click goes to the app beneath, except over a card or a control of his
 * SCOPE    startPointer, releaseStalePointer; holdPointer for a selection that is drawn over all of it
 * NOTES    the main process forwards pointer moves to a window that lets clicks through; that is how the page knows
 */
import { tell } from "../bridge.ts";
import { stackElement } from "../say/stack.ts";

/** What keeps the overlay solid while the pointer is over it. */
export const POINTER_SOLID_OVER = ".moxel-tape-ctl, .say-stack .say-card, .say-stack.is-tall";

let isSolid = false;
/** A drag must not reach the app beneath, whatever appears or goes meanwhile. */
let isHeld = false;
let at: { x: number; y: number } | null = null;

export function startPointer(): void {
  document.addEventListener("mousemove", ({ clientX, clientY }) => {
    at = { x: clientX, y: clientY };
    if (!isHeld) setSolid(isOverControl());
  });
  document.addEventListener("mouseleave", () => {
    at = null;
    if (!isHeld) setSolid(false);
  });
  // a card that goes from under a resting pointer would leave the whole display deaf to clicks
  new MutationObserver(releaseStalePointer).observe(document.body, {
    childList: true,
    subtree: true,
  });
}

/** Only ever lets go: a pointer that has not moved claims nothing. */
export function releaseStalePointer(): void {
  if (isSolid && !isHeld && !isOverControl()) setSolid(false);
}

export function holdPointer(on: boolean): void {
  isHeld = on;
  setSolid(on);
}

function isOverControl(): boolean {
  if (!at || !(stackElement() ?? document.querySelector(".moxel-tape-ctl"))) return false;
  const under = document.elementFromPoint(at.x, at.y);
  return Boolean(under?.closest(POINTER_SOLID_OVER));
}

function setSolid(next: boolean): void {
  if (next === isSolid) return;
  isSolid = next;
  tell((ov) => ov.overlayPointerSolid(next));
}
