/**
 * NAME     kept-offers: offers to type the speech that was kept
 * PURPOSE  One card offers all that is kept, until it is typed or the user has closed the card.
 * SCOPE    createKeptOffers, for dictation/session.ts.
 */
import { TYPE_KEPT_SPEECH } from "#main/app/gates/refusal-action.ts";
import type { CardDesk } from "#main/overlay/card-desk/index.ts";
import type { ShownCard } from "#main/overlay/card-desk/contract.ts";

interface Deps {
  ask: CardDesk["ask"];
  typeKept: () => void;
  /** The user has closed the card. */
  dismissed: () => void;
  /** Speech is kept. "later": it can't be typed now, as during a task. */
  isWanted: () => boolean | "later";
}

export interface KeptOffers {
  /** Replaces the card that is open or waits. `isTold`: the user knows already why the words were kept. */
  offer: (message: string, how?: { isTold: boolean }) => void;
  /** Offers speech from before the app was started or the account was left. */
  again: () => void;
  /** The card is shown once more when the gateway responds: the user may have closed it while there was no connection. */
  remindLater: () => void;
  /** The gateway responds. */
  remind: () => void;
  /** A card offers the speech, or will. */
  isOpen: () => boolean;
}

const KEPT_BEFORE = "I still have the words you dictated earlier.";

export function createKeptOffers(deps: Deps): KeptOffers {
  const { isWanted } = deps;
  let isReminderDue = false;
  let open: ShownCard | null = null;

  function offer(text: string, { isTold } = { isTold: false }): void {
    open?.close();
    const shown = deps.ask({
      owner: "dictation",
      rank: "offer",
      card: {
        icon: "exclamationmark.triangle",
        kind: "warning",
        text,
        actions: [TYPE_KEPT_SPEECH],
      },
      isWanted,
      isTold,
    });
    open = shown;
    shown.onAnswered(deps.typeKept).onGone((how) => {
      if (open !== shown) return;
      open = null;
      if (how === "closed") deps.dismissed();
    });
  }

  return {
    offer,
    again: () => offer(KEPT_BEFORE),
    remindLater: () => void (isReminderDue = true),
    remind() {
      if (isReminderDue && isWanted() && !open) offer(KEPT_BEFORE);
      isReminderDue = false;
    },
    isOpen: () => open !== null,
  };
}
