/**
 * NAME     consent-keeper: keeps the consent card on screen until it was answered or its time is up
 * PURPOSE  A recording's reminder goes before every other question, and comes back if it was lost.
 * SCOPE    createConsentKeeper, for consent-card.ts. Other askers call `put`, and wait while `holds` is true.
 * NOTES    The card passes through these states. `holds` is true in owed and up.
 *
 *            state    | left by
 *            ---------|----------------------------------------------------------------------------------
 *            owed     | shown -> up; refused by the card surface -> released; the recording ends -> none
 *            up       | answered, its time is up, the recording ends -> none; lost early -> owed
 *            released | shown by a later attempt -> up; the recording ends -> none
 */
import type { CardDesk } from "#main/notch/notch-helper/card-owner.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import {
  CONSENT_OWNER,
  CONSENT_TIMEOUT_MS,
  type ConsentCard,
  stillText,
} from "../recording-notice/card.ts";

const POLL_MS = 1500;
/** How long another question waits behind the card by default. */
const CONSENT_WAIT_MS = CONSENT_TIMEOUT_MS + 15_000;
const RESTATE_MIN_MS = 5000;

interface Deps {
  clock: Pick<Clock, "now" | "after" | "every">;
  cards: Pick<CardDesk, "card" | "cardClear" | "cardOwner">;
  capturing: () => boolean;
  /** The owners whose card the consent card may replace. */
  yields: readonly string[];
  /** Says the reminder aloud, because no card can be shown. */
  remind: () => void;
}

interface Owed {
  card: ConsentCard;
  hasReminder: boolean;
  /** When it last went up; 0 before. In ms since 1970. */
  since: number;
  until: number;
  isTold: boolean;
}

export interface ConsentKeeper {
  /** Shows the card now or as soon as possible, in place of any earlier one. */
  readonly start: (card: ConsentCard, options: { reminder: boolean }) => void;
  /** Shows the card if it is due. Returns true if it is on screen. */
  readonly put: () => boolean;
  readonly holds: () => boolean;
  /** Calls back with true once the card does not hold the screen, or with false after `waitMs`. */
  readonly whenFree: (callback: (isFree: boolean) => void, waitMs?: number) => void;
  /** The card, while it is on screen: words said to another card are no answer to this one. */
  readonly card: () => ConsentCard | null;
  readonly since: () => number;
  /** The card was answered, or its time is up. */
  readonly answered: () => void;
  /** Shows the card again, saying that notes are still being taken. Returns false if it is not up. */
  readonly restate: () => boolean;
}

export function createConsentKeeper({
  clock,
  cards,
  capturing,
  yields,
  remind,
}: Deps): ConsentKeeper {
  let owed: Owed | null = null;
  let isRefused = false;
  let stopPolling = () => {};
  const waiters = new Set<(isFree: boolean) => void>();

  const isUp = () => cards.cardOwner() === CONSENT_OWNER;
  const show = (card: ConsentCard) => attempt(() => cards.card(card)) === true;

  function free(): void {
    for (const waiter of waiters) waiter(true);
  }

  function end(): void {
    if (!owed) return;
    owed = null;
    isRefused = false;
    stopPolling();
    if (isUp()) attempt(() => cards.cardClear(CONSENT_OWNER));
    free();
  }

  function wentUp(one: Owed): true {
    one.since = clock.now();
    one.until = one.since + one.card.timeoutMs;
    return true;
  }

  function put(): boolean {
    if (!owed) return false;
    if (!capturing()) {
      end();
      return false;
    }
    const holder = cards.cardOwner();
    if (holder === CONSENT_OWNER) {
      isRefused = false;
      return owed.since > 0 || wentUp(owed);
    }
    if (holder !== null && !yields.includes(holder)) return false;
    isRefused = !show(owed.card);
    if (!isRefused) return wentUp(owed);
    if (holder === null && owed.hasReminder && !owed.isTold) {
      owed.isTold = true;
      attempt(remind);
    }
    free();
    return false;
  }

  function holds(): boolean {
    if (owed && !capturing()) end();
    return owed !== null && !isRefused;
  }

  return {
    put,
    holds,
    start(card, { reminder }) {
      stopPolling();
      owed = { card, hasReminder: reminder, since: 0, until: 0, isTold: false };
      isRefused = false;
      stopPolling = clock.every(POLL_MS, put);
      put();
    },
    whenFree(callback, waitMs = 0) {
      if (!holds()) {
        attempt(() => callback(true));
        return;
      }
      const settle = (isFree: boolean) => {
        waiters.delete(settle);
        cancel();
        attempt(() => callback(isFree));
      };
      const cancel = clock.after(waitMs > 0 ? waitMs : CONSENT_WAIT_MS, () => settle(false));
      waiters.add(settle);
    },
    card: () => (holds() && isUp() ? (owed?.card ?? null) : null),
    since: () => owed?.since ?? 0,
    answered: end,
    restate() {
      if (!owed || !holds() || !isUp()) return false;
      const left = owed.until - clock.now();
      if (left <= 0) return false;
      const [title = ""] = owed.card.text.split("\n");
      return show({
        ...owed.card,
        text: `${stillText()}\n${title}`,
        timeoutMs: Math.max(left, RESTATE_MIN_MS),
      });
    },
  };
}
