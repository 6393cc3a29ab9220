/**
 * NAME     kept-offers: offers to type the speech that was kept
 * PURPOSE  The user is asked as soon as a card can be shown, even if nobody is there or nothing can ask at first.
 * SCOPE    createKeptOffers, for dictation/session.ts.
 */
import { sleep } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";

interface Deps {
  clock: Clock;
  /** Shows a card whose button types the speech. Returns false if no card can be shown. */
  offerKept: (message: string) => boolean;
  /** That card is on the screen. */
  isKeptOffered: () => boolean;
  /** No card is on the screen, and none waits. */
  isCardFree: () => boolean;
  /** The screen is locked, or another user has it. */
  isUserAway: () => boolean;
  /** A task of Moxel's is under way. Words that it had no room for are offered at its end. */
  isTaskLive: () => boolean;
  /** Speech of the current account is kept. */
  hasKept: () => boolean;
  /** Aborted when the speaker's account is left. */
  signal: () => AbortSignal;
  /** Tells that words are kept, because no card can ask yet. */
  tell: (message: string) => void;
}

export interface KeptOffers {
  /** Call when speech was kept. With `remind`, its card is shown once more when the gateway responds. */
  kept: (options?: { remind: boolean }) => void;
  /** Returns false if the user must be told in another way. */
  offer: (message: string) => boolean;
  /** Offers speech whose dictation was interrupted. Its card offers all that is kept. */
  interrupted: () => void;
  /**
   * Tells `message`, and offers the words as soon as a card can be shown, such as over no open window, and no task is
   * under way. `offer`: what that card says.
   */
  later: (message: string, offer?: string) => void;
  /** The words have not been offered yet, because no card can be shown. */
  isWaiting: () => boolean;
  /** Offers speech that no card offers: from before the app was started, or whose card gave way to another. */
  again: () => void;
  /** The gateway responds again. The first card may be gone. */
  remind: () => void;
  /** Another card or a lock screen took the card away. It returns once no card and no task is in the way. */
  lost: () => void;
  /** The user closed the card, which may have been lost before and shown again. */
  dismissed: () => void;
  /** Offers what was kept while the user was away, or whose card was lost, if no card does. */
  userBack: () => void;
}

/** The input helper restarts after a crash. If the card has to wait longer for it, the user is told. */
const OFFER_WAIT_MS = 9000;
/** The notice about the crash is read first. */
const OFFER_RETRY_MS = 3000;

const INTERRUPTED = "That was interrupted. I kept your words.";
const KEPT_BEFORE = "I still have the words you dictated earlier.";

export function createKeptOffers(deps: Deps): KeptOffers {
  const { clock, isKeptOffered, isUserAway, hasKept } = deps;
  let isReminderDue = false;
  /** Speech was kept while the user was away, or its card was lost. A locked screen shows no card, or removes it. */
  let isOfferDue = false;
  /** The offer is a repeated one, and does not say again what happened to the words. */
  let isOfferLost = false;
  /** The offer that waits for a card. */
  let latestOffer: object | null = null;

  function offerKept(message: string): boolean {
    const isOffered = deps.offerKept(message);
    if (!isOffered) return false;
    latestOffer = null; // one card offers all that is kept
    if (isOfferLost) isOfferDue = isOfferLost = false;
    return true;
  }

  async function offerLost(): Promise<void> {
    const signal = deps.signal();
    while (isOfferLost) {
      await sleep(clock, OFFER_RETRY_MS);
      if (signal.aborted || !hasKept()) isOfferLost = false;
      const isFree = !isUserAway() && !deps.isTaskLive() && deps.isCardFree();
      if (isOfferLost && isFree) offerKept(KEPT_BEFORE);
    }
  }

  /**
   * The end of the input helper interrupts a dictation, and no card can ask until the helper runs again. `late`: what the
   * card says once the user has been told, or need not be.
   */
  async function offerInterrupted(words: string, late = ""): Promise<void> {
    const signal = deps.signal();
    const offer = (latestOffer = {});
    const from = clock.monotonic();
    while ((late && deps.isTaskLive()) || !offerKept(late || words)) {
      if (isUserAway()) {
        isOfferDue = true;
        break;
      }
      if (!late && clock.monotonic() - from >= OFFER_WAIT_MS) {
        late = KEPT_BEFORE;
        deps.tell(words);
      }
      await sleep(clock, OFFER_RETRY_MS);
      if (offer !== latestOffer) return;
      if (signal.aborted || !hasKept()) break;
    }
    latestOffer = null;
  }

  return {
    kept({ remind } = { remind: false }) {
      isReminderDue ||= remind;
      isOfferDue ||= isUserAway();
    },
    offer: (message) => offerKept(message) || isUserAway(),
    interrupted: () => void offerInterrupted(INTERRUPTED),
    later(message, offer = KEPT_BEFORE) {
      deps.tell(message);
      void offerInterrupted(message, offer);
    },
    isWaiting: () => latestOffer !== null,
    again: () => void offerInterrupted(KEPT_BEFORE, KEPT_BEFORE),
    remind() {
      if (isReminderDue && hasKept()) offerKept(KEPT_BEFORE);
      isReminderDue = false;
    },
    dismissed: () => void (isOfferDue = isOfferLost = false),
    lost() {
      isOfferDue = isOfferLost = true;
      void offerLost();
    },
    userBack() {
      if (isOfferLost && deps.isTaskLive()) return; // offered at its end
      const words = isOfferLost ? KEPT_BEFORE : INTERRUPTED;
      if (isOfferDue && hasKept() && !isKeptOffered()) void offerInterrupted(words);
      isOfferDue = isOfferLost = false;
    },
  };
}
