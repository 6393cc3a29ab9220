/**
 * NAME     bottom-stack: places the walkthrough's bar and the subtitle above it
 * PURPOSE  Neither lies under the Dock or the taskbar, nor under the other. The subtitle avoids the cards too.
 * SCOPE    placeBottomStack, bottomStackBoxes, hangingCaptionBox, CAP_GAP; window points
 * NOTES    Reads layout offsets, which an entrance animation does not move.
 */
import { type Box, boxesIntersect, growBox } from "#page/lib/common/geometry.ts";
import { workArea } from "../coordinates.ts";
import { layoutBox, stackElement } from "../say/stack.ts";

/** Between a caption and what it stands above. */
export const CAP_GAP = 16;
/** Above the system's own bar. */
const BAR_MARGIN = 24;
/** A narrower subtitle would be hard to read. */
const SUBTITLE_MIN_WIDTH = 280;

/** Each element keeps the style sheet's position unless that is too low. */
export function placeBottomStack(): void {
  const height = window.innerHeight;
  const inset = height - workArea().bottom;
  let floor = inset > 0 ? inset + BAR_MARGIN : 0;
  for (const part of stack()) {
    part.style.bottom = part.style.maxWidth = "";
    if (part.offsetHeight <= 0) continue;
    const own = height - (part.offsetTop + part.offsetHeight);
    if (own < floor) part.style.bottom = `${floor}px`;
    if (part.classList.contains("is-subtitle")) keepOffCards(part);
    floor = Math.max(own, floor) + part.offsetHeight + CAP_GAP;
  }
}

/** Wraps the subtitle earlier, so that it ends beside the cards. Without the width for that, it goes above them. */
function keepOffCards(subtitle: HTMLElement): void {
  const stack = stackElement();
  if (!stack || stack.hidden) return;
  const cards = growBox(layoutBox(stack), CAP_GAP);
  if (!boxesIntersect(cards, centred(subtitle, subtitle.offsetTop))) return;
  const middle = window.innerWidth / 2;
  const width = 2 * Math.max(cards.x - middle, middle - (cards.x + cards.w));
  if (width >= SUBTITLE_MIN_WIDTH) subtitle.style.maxWidth = `${width}px`;
  else if (cards.y >= subtitle.offsetHeight)
    subtitle.style.bottom = `${window.innerHeight - cards.y}px`;
}

export function bottomStackBoxes(): Box[] {
  return stack().flatMap((part) => {
    const name = part.querySelector<HTMLElement>(".moxel-overlay-step");
    const own = centred(part, part.offsetTop);
    return name?.offsetHeight ? [own, centred(name, own.y + name.offsetTop)] : own;
  });
}

/** The line that hangs at a mark. It is centred on its own position. */
export function hangingCaptionBox(): Box | null {
  const caption = document.querySelector<HTMLElement>(".moxel-overlay-narrate:not(.is-subtitle)");
  if (!caption) return null;
  const { offsetLeft, offsetTop: y, offsetWidth: w, offsetHeight: h } = caption;
  return { x: offsetLeft - w / 2, y, w, h };
}

function centred({ offsetWidth: w, offsetHeight: h }: HTMLElement, y: number): Box {
  return { x: (window.innerWidth - w) / 2, y, w, h };
}

/** The elements at the bottom edge, the lowest first. */
function stack(): HTMLElement[] {
  return [".moxel-walk-controls", ".moxel-overlay-narrate.is-subtitle"].flatMap(
    (selector) => document.querySelector<HTMLElement>(selector) ?? [],
  );
}
