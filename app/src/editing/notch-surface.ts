/**
 * NAME     notch-surface: hands the lane's first card to the card desk
 * PURPOSE  The desk keeps a plan until it is answered. The lane decides which of its cards comes first.
 * SCOPE    createLaneCardSurface, for the lane's `paintCard` and `clearCard`
 */
import type { ShownCard } from "#main/overlay/card-desk/contract.ts";
import type { CardDesk } from "#main/overlay/card-desk/index.ts";
import type { LaneCard } from "./cards/index.ts";

const OWNER = "editing";

export interface LaneCardSurface {
  /** Replaces the lane's card. One that is news already gives way to everything else. */
  readonly paint: (card: LaneCard, how: { isNews: boolean }) => void;
  readonly clear: () => void;
  /** The lane's card asks the user, or will as soon as it can. */
  readonly isOpen: () => boolean;
  /** The lane's card is on screen. */
  readonly isUp: () => boolean;
}

export function createLaneCardSurface(deps: {
  ask: CardDesk["ask"];
  isUp: CardDesk["isUp"];
  /** The card with these answers can be seen. */
  seen: (answers: readonly string[]) => void;
  answered: (id: string) => void;
}): LaneCardSurface {
  let open: { card: LaneCard; shown: ShownCard } | null = null;

  function clear(): void {
    const { shown } = open ?? {};
    open = null;
    shown?.close();
  }

  return {
    paint(card, { isNews }) {
      if (open?.card === card) return;
      clear();
      const newsRank = card.actions.length > 0 ? "offer" : "notice";
      const shown = deps.ask({ owner: OWNER, rank: isNews ? newsRank : "question", card });
      open = { card, shown };
      shown
        .onShown(() => deps.seen(card.actions.map(({ id }) => id)))
        .onAnswered(({ id }) => deps.answered(id))
        .onGone(() => {
          if (open?.shown === shown) open = null;
        });
    },
    clear,
    isOpen: () => open !== null,
    isUp: () => open !== null && deps.isUp(open.shown),
  };
}
