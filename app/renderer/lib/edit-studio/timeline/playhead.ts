/**
 * NAME     playhead: marks the frame that the picture shows on the timeline
 * NOTES    A long timeline is wider than the window, and scrolls along.
 */
import { css } from "../shell/elements.ts";

const headOn = (page: ParentNode) => page.querySelector<HTMLElement>(".ws-playhead");

/** While the edit plays, the user may look at another part of the timeline. */
export function movePlayhead(page: ParentNode, percent: number): void {
  const head = headOn(page);
  const wasInView = head && beyondView(head) === 0;
  if (head) css(head, { "--at": `${percent}%` });
  if (wasInView) showPlayhead(page);
}

/** `scrollIntoView` would also move what is around the timeline. */
export function showPlayhead(page: ParentNode): void {
  const head = headOn(page);
  const scroller = head?.closest(".ws-tl-scroll");
  if (head && scroller) scroller.scrollLeft += beyondView(head);
}

/** How far the timeline has to scroll, so that the playhead stands in its first quarter. 0 while it is in view. */
function beyondView(head: HTMLElement): number {
  const scroller = head.closest(".ws-tl-scroll");
  if (!scroller || head.hidden) return 0;
  const names = head.parentElement?.offsetLeft ?? 0;
  const room = scroller.clientWidth - names;
  const at = head.offsetLeft - scroller.scrollLeft;
  return at >= 0 && at <= room ? 0 : at - room / 4;
}
