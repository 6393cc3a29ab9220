/**
 * NAME     notch-surface: shows the lane's cards while no other feature asks something
 * PURPOSE  A plan that another feature's question covers comes back once that is answered.
 * SCOPE    createLaneCardSurface, for the lane's `paintCard` and `clearCard`
 */
import type { Clock } from "#main/shared/clock.ts";
import { type CardGone, COVERED } from "#main/notch/notch-helper/card-owner.ts";
import type { CardWish } from "#main/notch/notch-helper/card-rules.ts";
import type { LaneCard } from "./cards/index.ts";

export const OWNER = "editing";
export const POLL_MS = 1_500;
/** Ten minutes. */
const MAX_POLLS = 400;

export interface LaneCardSurfaceDeps {
  clock: Pick<Clock, "after">;
  cards: {
    card(wish: CardWish): boolean;
    cardClear(owner: string): boolean;
    cardOwner(): string | null;
    onCardGone(listener: (owner: string, why: CardGone) => void): void;
    state(): { card: { decision: boolean; owner: string | null } | null };
  };
  /** An agent's question is open, or about to be shown. */
  busy: () => boolean;
  /** Paints the lane's first card, if it has one. */
  repaint: () => void;
}

export interface LaneCardSurface {
  /** Returns false if the card has to wait. It is then painted later. */
  paint(card: LaneCard): boolean;
  clear(): void;
  /** Call when an agent's question has ended. It can be open for longer than a covered card is waited for. */
  freed(): void;
}

export function createLaneCardSurface(deps: LaneCardSurfaceDeps): LaneCardSurface {
  const { clock, cards } = deps;
  let cancelPoll: (() => void) | null = null;
  let waiting: LaneCard | null = null;
  let polls = 0;
  /** The card is to be shown again. */
  let isDue = false;
  let latest: LaneCard | null = null;

  cards.onCardGone((owner, why) => {
    if (owner !== OWNER || !COVERED.has(why)) return;
    polls = 0;
    poll();
  });

  function isFree(): boolean {
    const { card } = cards.state();
    return (!card?.decision || card.owner === OWNER) && !deps.busy();
  }

  /** A card that asks nothing comes back only to an empty place: what covered it is newer. */
  function mayReturn(): boolean {
    const { card } = cards.state();
    const asks = latest !== null && latest.actions.length > 0;
    return isFree() && (asks || !card || card.owner === OWNER);
  }

  function poll(): void {
    isDue = true;
    if (cancelPoll || polls >= MAX_POLLS) return;
    cancelPoll = clock.after(POLL_MS, () => {
      cancelPoll = null;
      polls += 1;
      if (mayReturn()) deps.repaint();
      else poll();
    });
  }

  function stopPolling(): void {
    cancelPoll?.();
    cancelPoll = null;
    waiting = null;
    isDue = false;
    polls = 0;
  }

  return {
    paint(card) {
      latest = card;
      if (isFree() && cards.card({ ...card, owner: OWNER })) {
        stopPolling();
        return true;
      }
      if (card !== waiting) polls = 0;
      waiting = card;
      poll();
      return false;
    },
    clear() {
      stopPolling();
      if (cards.cardOwner() === OWNER) cards.cardClear(OWNER);
    },
    freed() {
      if (!isDue) return;
      polls = 0;
      poll();
    },
  };
}
