/**
 * NAME     bottom-stack: places the walkthrough's bar and the subtitle above it
 * PURPOSE  Neither lies under the Dock or the taskbar, nor under the other.
 * SCOPE    placeBottomStack, bottomStackBoxes, CAP_GAP; window points
 * NOTES    Reads layout offsets, which an entrance animation does not move.
 */
import type { Box } from "#page/lib/common/geometry.ts";
import { workArea } from "../coordinates.ts";
import { sceneRoot } from "../page-state.ts";

/** Between a caption and what it stands above. */
export const CAP_GAP = 16;
/** Above the system's own bar. */
const BAR_MARGIN = 24;

/** Each element keeps the style sheet's position unless that is too low. */
export function placeBottomStack(): void {
  const height = window.innerHeight;
  const inset = height - workArea().bottom;
  let floor = inset > 0 ? inset + BAR_MARGIN : 0;
  for (const part of stack()) {
    part.style.bottom = "";
    if (part.offsetHeight <= 0) continue;
    const own = height - (part.offsetTop + part.offsetHeight);
    if (own < floor) part.style.bottom = `${floor}px`;
    floor = Math.max(own, floor) + part.offsetHeight + CAP_GAP;
  }
}

export function bottomStackBoxes(): Box[] {
  const centred = ({ offsetWidth: w, offsetHeight: h }: HTMLElement, y: number): Box => ({
    x: (window.innerWidth - w) / 2,
    y,
    w,
    h,
  });
  return stack().flatMap((part) => {
    const name = part.querySelector<HTMLElement>(".moxel-overlay-step");
    const own = centred(part, part.offsetTop);
    return name?.offsetHeight ? [own, centred(name, own.y + name.offsetTop)] : own;
  });
}

/** From the bottom up. */
function stack(): HTMLElement[] {
  return [".moxel-walk-controls", ".moxel-overlay-narrate.is-subtitle"].flatMap(
    (selector) => sceneRoot().querySelector<HTMLElement>(selector) ?? [],
  );
}
