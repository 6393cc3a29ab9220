/**
 * NAME     pointer: when the overlay takes clicks
 * PURPOSE  Clicks pass through to the app beneath, except over a card or one of Moxel's controls.
 * SCOPE    startPointer, releaseStalePointer; holdPointer for a selection that is drawn over all of it
 * NOTES    The page can track the pointer because the main process forwards moves to a
 *          click-through window.
 */
import { sendToMain } from "../bridge.ts";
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
  // a card removed from under a resting pointer would leave the overlay swallowing all clicks
  new MutationObserver(releaseStalePointer).observe(document.body, {
    childList: true,
    subtree: true,
  });
}

/** Only releases the pointer: one that has not moved never makes the overlay solid. */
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
  sendToMain((ov) => ov.overlayPointerSolid(next));
}
