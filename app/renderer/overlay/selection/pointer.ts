/**
 * NAME     pointer: when the overlay takes clicks
 * PURPOSE  Clicks pass through to the app beneath, except over Moxel's painted pixels, a card or a control.
 * SCOPE    startPointer, releaseStalePointer; holdPointer for a selection
 * NOTES    The page can track the pointer because the main process forwards moves to a
 *          click-through window. Only this module asks for a change.
 */
import { DOUBLE_CLICK_MS } from "#page/lib/common/double-click.ts";
import { type Box, containsPoint, type Point, rectToBox } from "#page/lib/common/geometry.ts";
import { sendToMain } from "../bridge.ts";
import { resident } from "../resident/state.ts";

const CONTROL = ".moxel-tape-ctl:not([data-nonce] *)";
/** What keeps the overlay solid while the pointer is over it. The main process does so itself for its own cards. */
const POINTER_SOLID_OVER = `.moxel-resident, ${CONTROL}, .say-card:not([data-nonce]), .say-stack.is-tall`;

/** Where a button was pressed. Stop goes at the first click of a double-click, and the second must not reach the app beneath. */
let pressed: Box | null = null;
let isSolid = false;
let isDrawing = false;
let at: Point | null = null;

export function startPointer(): void {
  document.addEventListener("mousemove", ({ clientX, clientY }) => {
    at = { x: clientX, y: clientY };
    if (!isDragging()) setSolid(isOverSolid());
  });
  document.addEventListener("click", notePress, true);
  document.addEventListener("mouseleave", () => {
    at = null;
    releaseStalePointer();
  });
  // a card removed from under a resting pointer would leave the overlay swallowing all clicks
  new MutationObserver(releaseStalePointer).observe(document.body, {
    childList: true,
    subtree: true,
  });
}

function notePress({ target }: MouseEvent): void {
  const control = target instanceof Element ? target.closest(CONTROL) : null;
  if (!control) return;
  const place = rectToBox(control.getBoundingClientRect());
  pressed = place;
  setTimeout(() => {
    if (pressed !== place) return;
    pressed = null;
    releaseStalePointer();
  }, DOUBLE_CLICK_MS);
}

/** Only releases the pointer: one that has not moved never makes the overlay solid. */
export function releaseStalePointer(): void {
  if (isSolid && !isDragging() && !isOverSolid()) setSolid(false);
}

export function holdPointer(on: boolean): void {
  isDrawing = on;
  setSolid(isDragging());
}

/** A drag must not reach the app beneath, whatever appears or goes meanwhile. */
function isDragging(): boolean {
  return isDrawing || resident.held;
}

function isOverSolid(): boolean {
  if (!at) return false;
  if (pressed && containsPoint(pressed, at)) return true;
  return Boolean(document.elementFromPoint(at.x, at.y)?.closest(POINTER_SOLID_OVER));
}

function setSolid(next: boolean): void {
  if (next === isSolid) return;
  isSolid = next;
  sendToMain((ov) => ov.overlayPointerSolid(next));
}
