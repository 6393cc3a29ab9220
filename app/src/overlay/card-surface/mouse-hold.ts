/**
 * NAME     mouse-hold: makes an overlay take the mouse while the pointer is on a card
 * PURPOSE  A click on a card must not reach the app beneath, and clicks around it must.
 * SCOPE    Exports createCardHold, armed by the card surface and the teaching board.
 */
import { DOUBLE_CLICK_MS } from "#page/lib/common/double-click.ts";
import { type Box, containsPoint, distanceBetween } from "#page/lib/common/geometry.ts";
import type { HoldMouse } from "../ipc/pointer.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { Point, ShellWindow } from "#main/shell/contract.ts";

const SAMPLE_MS = 50;

export interface HotRect extends Box {
  win: ShellWindow;
  /** It comes up while the user works, and takes clicks only once the pointer moves onto it. */
  isNotice?: boolean;
}

export interface CardHold {
  cardHoldArm(): void;
  /** Call for each pointer move that an overlay hears of: a click may follow at once. */
  pointerMoved(): void;
  /** True if a click there is taken from the app beneath. */
  takes(at: Point): boolean;
}

interface Deps {
  clock: Pick<Clock, "every" | "monotonic">;
  holdMouse: HoldMouse;
  /** Returns our currently clickable areas, in global points. */
  hotRects: () => HotRect[];
  cursor: () => Point;
  /** Forwards the pointer position to the card surface. */
  pointer: (at: Point) => void;
  /** True while a run has the pointer: its click is meant for the app beneath. */
  pointerHeld: () => boolean;
}

export function createCardHold(deps: Deps): CardHold {
  let end: (() => void) | null = null;
  /** What the pointer is on, or was on when it went. */
  let over: HotRect | null = null;
  /** Where the pointer was at the last look. */
  let was: Point | null = null;
  /** A card may go at the first click of a double-click. The second must not reach the app beneath. */
  let doubleClickUntil = 0;

  function _cardHoldTick(): void {
    const rects = deps.hotRects();
    const at = attempt(deps.cursor);
    if (at) deps.pointer(at);
    const hasMoved = at && was && distanceBetween(was, at) > 0;
    const isUnder = (rect: HotRect) =>
      at && containsPoint(rect, at) && (!rect.isNotice || over || hasMoved);
    const under = rects.find(isUnder) ?? null;
    was = at ?? null;
    const now = deps.clock.monotonic();
    if (deps.pointerHeld()) doubleClickUntil = 0;
    else if (under) doubleClickUntil = now + DOUBLE_CLICK_MS;
    const rests = !under && over && at && containsPoint(over, at);
    if (!rests || now >= doubleClickUntil) hold(under);
    if (over || rects.length > 0) return;
    end?.();
    end = null;
    was = null;
  }

  function hold(next: HotRect | null): void {
    const before = over?.win;
    over = next;
    if (before === next?.win) return;
    if (before) deps.holdMouse(before, "card", false);
    if (next) deps.holdMouse(next.win, "card", true);
  }

  return {
    cardHoldArm() {
      end ??= deps.clock.every(SAMPLE_MS, _cardHoldTick);
      _cardHoldTick(); // check at once: the card may have appeared under the pointer
    },
    pointerMoved: () => end && _cardHoldTick(),
    takes: (at) => over !== null && containsPoint(over, at),
  };
}
