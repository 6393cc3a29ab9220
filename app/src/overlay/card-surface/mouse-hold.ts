/**
 * NAME     mouse-hold: makes an overlay take the mouse while the pointer is on a card
 * PURPOSE  A click on a card must not reach the app beneath, and clicks around it must.
 * SCOPE    Exports createCardHold, armed by the card surface and the teaching board.
 */
import { DOUBLE_CLICK_MS } from "#page/lib/common/double-click.ts";
import { containsPoint, type Box } from "#page/lib/common/geometry.ts";
import { type MouseHolds, setSolid } from "../ipc/pointer.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { Point, ShellWindow } from "#main/shell/contract.ts";

const SAMPLE_MS = 50;
/** A card may go at the first click of a double-click. The second must not reach the app beneath. */
const DOUBLE_CLICK_SAMPLES = DOUBLE_CLICK_MS / SAMPLE_MS;

export type HotRect = Box & { win: ShellWindow };

export interface CardHold {
  cardHoldArm(): void;
  /** The hot rectangle under a point. */
  rectAt(at: Point): HotRect | null;
}

interface Deps {
  clock: Pick<Clock, "every">;
  holds: MouseHolds;
  /** Returns our currently clickable areas, in global points. */
  hotRects: () => HotRect[];
  cursor: () => Point;
  /** Forwards the pointer position to the card surface. */
  pointer: (at: Point) => void;
  /** True while a run has the pointer: its click is meant for the app beneath. */
  pointerHeld: () => boolean;
  startBackground: { release(win: ShellWindow): unknown };
  /** True while a selection is being drawn, which needs the overlay for itself. */
  selecting: () => boolean;
}

export function createCardHold(deps: Deps): CardHold {
  const { holds } = deps;
  let end: (() => void) | null = null;
  let last: HotRect[] = [];
  /** The clickable area that the pointer was last on. */
  let over: HotRect | null = null;
  let samplesLeft = 0;

  /** True for a moment after a card has gone from under a pointer that has not moved away. */
  function mayClickAgain(rects: readonly HotRect[]): boolean {
    const at = attempt(deps.cursor);
    const under = at ? holdTarget(rects, at) : null;
    if (deps.pointerHeld()) samplesLeft = 0;
    else if (under) samplesLeft = DOUBLE_CLICK_SAMPLES;
    if (!under && over && at && containsPoint(over, at) && samplesLeft > 0) {
      if (samplesLeft === DOUBLE_CLICK_SAMPLES) {
        // The page's claim on the mouse was for the card. It claims again for whatever takes the card's place.
        holds.pageSolid.set(over.win, false);
        last = [];
      }
      samplesLeft -= 1;
      return true;
    }
    over = under;
    return false;
  }

  function _cardHoldTick(): void {
    const rects = deps.hotRects();
    if (mayClickAgain(rects)) return;
    if (rects.length === 0) {
      _cardHoldEnd();
      return;
    }
    last = rects;
    const at = attempt(deps.cursor);
    if (!at) return;
    deps.pointer(at);
    const target = holdTarget(rects, at)?.win ?? null;
    const held = holds.cardWindow;
    if (target === held) return;
    holds.cardWindow = target;
    if (held && isAlive(held) && !holds.pageSolid.get(held)) setSolid(held, false);
    if (target && isAlive(target)) {
      deps.startBackground.release(target);
      setSolid(target, true);
    }
  }

  function _cardHoldEnd(): void {
    end?.();
    end = null;
    const { cardWindow, pageWindow } = holds;
    const at = attempt(deps.cursor);
    const under = at && holdTarget(last, at)?.win;
    last = [];
    holds.cardWindow = null;
    if (deps.selecting()) return;
    for (const win of new Set([cardWindow, pageWindow])) {
      if (!win || !isAlive(win)) continue;
      if (holds.pageSolid.get(win) && win !== under) continue;
      // the page's claim on the mouse was for the card that has just gone
      holds.pageSolid.set(win, false);
      if (holds.pageWindow === win) holds.pageWindow = null;
      setSolid(win, false);
    }
  }

  return {
    cardHoldArm() {
      end ??= deps.clock.every(SAMPLE_MS, _cardHoldTick);
      _cardHoldTick(); // check at once: the card may have appeared under the pointer
    },
    rectAt: (at) => holdTarget(deps.hotRects(), at),
  };
}

function holdTarget(rects: readonly HotRect[], at: Point): HotRect | null {
  return rects.find((rect) => containsPoint(rect, at)) ?? null;
}

function isAlive(win: ShellWindow): boolean {
  return !win.isDestroyed();
}
