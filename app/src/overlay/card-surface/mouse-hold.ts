/**
 * NAME     mouse-hold: takes the mouse for a card, only while the pointer is on it
 * PURPOSE  a click on a card never also presses what lies beneath, and everything around it stays the user's
 * SCOPE    createCardHold; the card surface and the teaching board arm it
 */
import { containsPoint, type Box } from "#page/lib/common/geometry.ts";
import { type MouseHolds, setSolid } from "../ipc/pointer.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { Point, ShellWindow } from "#main/shell/contract.ts";

const SAMPLE_MS = 50;

export type HotRect = Box & { win: ShellWindow };

export interface CardHold {
  _cardHoldArm(): void;
  /** The hot rectangle under a point. */
  rectAt(at: Point): HotRect | null;
}

interface Deps {
  clock: Pick<Clock, "every">;
  holds: MouseHolds;
  /** Everything of ours that can be pressed just now, in global points. */
  hotRects: () => HotRect[];
  cursor: () => Point;
  /** Whoever judges cards follows the pointer, too. */
  pointer: (at: Point) => void;
  startBackground: { release(win: ShellWindow): unknown };
  /** A selection is being drawn, and keeps the overlay for itself. */
  selecting: () => boolean;
}

export function createCardHold(deps: Deps): CardHold {
  const { holds } = deps;
  let end: (() => void) | null = null;
  let last: HotRect[] = [];

  function _cardHoldTick(): void {
    const rects = deps.hotRects();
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
      // what the page claimed under the pointer, it claimed for the card that went
      holds.pageSolid.set(win, false);
      if (holds.pageWindow === win) holds.pageWindow = null;
      setSolid(win, false);
    }
  }

  return {
    _cardHoldArm() {
      end ??= deps.clock.every(SAMPLE_MS, _cardHoldTick);
      _cardHoldTick(); // where the pointer was as the card came up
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
