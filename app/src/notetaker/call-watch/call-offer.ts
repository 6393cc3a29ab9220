/**
 * NAME     call-offer: the card that offers to take notes on a call
 * PURPOSE  Notes start only when the user presses the card's button, says yes to it, or asks for them.
 * SCOPE    createCallOffer, for the Notetaker's wiring
 */
import { matchCardAnswer, spokenAnswerCounts } from "#main/agents/cua/consent/spoken-consent.ts";
import { isStopDuringRun } from "#main/moxel/gates/after-stop/index.ts";
import type { CardDesk } from "#main/notch/notch-helper/card-owner.ts";
import type { Clock } from "#main/shared/clock.ts";
import { wordCount } from "#main/shared/patterns.ts";
import type { CallOffer } from "../gates/call-watch.ts";
import { CALL_OFFER_OWNER, offerText } from "../gates/offer-text.ts";
import type { TalkHold } from "../neighbours.ts";
import type { AppIdentity } from "./app-identity.ts";

export const OFFER_START = "nt-offer-start";
export const OFFER_DISMISS = "nt-offer-dismiss";
const OFFER_MS = 45_000;
const MAX_NO_WORDS = 3;

const LABELS = { approve: "Take notes", deny: "Not now" } as const;

interface Deps {
  clock: Pick<Clock, "now">;
  cards: Pick<CardDesk, "card" | "cardClear" | "cardOwner">;
  /** The title of the calendar's meeting, for a call on this site. */
  meetingTitle: (host: string) => string;
  callAppIdentity: (bundle: string) => Promise<AppIdentity>;
  /** The call is still on, nothing records, and a question can be shown. */
  isWanted: (callKey: string) => boolean;
}

export interface CallOffers {
  /** Resolves true if the card is on screen. */
  readonly showCallOffer: (offer: CallOffer) => Promise<boolean>;
  /** Ends the offer and takes its card down. Returns the offered call. */
  readonly take: () => string | null;
  /** Reads words as the answer to the card on screen. Null if they are none. */
  readonly answerIn: (words: string, hold: TalkHold) => "approve" | "deny" | null;
}

export function createCallOffer({
  clock,
  cards,
  meetingTitle,
  callAppIdentity,
  isWanted,
}: Deps): CallOffers {
  let pending: string | null = null;
  let shownAt = 0;
  return {
    async showCallOffer({ key, app, appBundle, host }) {
      const { name, appIcon } = await callAppIdentity(appBundle);
      if (!isWanted(key)) return false;
      const isShown = cards.card({
        icon: "ask",
        kind: "ask",
        owner: CALL_OFFER_OWNER,
        text: offerText({
          title: meetingTitle(host),
          appName: name,
          micName: app.name,
          bundle: appBundle,
        }),
        ...(appIcon && { appIcon }),
        actions: [
          { id: OFFER_START, label: LABELS.approve },
          { id: OFFER_DISMISS, label: LABELS.deny },
        ],
        timeoutMs: OFFER_MS,
      });
      pending = isShown ? key : null;
      shownAt = clock.now();
      return isShown;
    },
    take() {
      const call = pending;
      pending = null;
      if (cards.cardOwner() === CALL_OFFER_OWNER) cards.cardClear(CALL_OFFER_OWNER);
      return call;
    },
    answerIn(words, { heldSince, endedAt }) {
      if (pending === null || cards.cardOwner() !== CALL_OFFER_OWNER) return null;
      const answer = matchCardAnswer(words, { labels: LABELS, verb: "take" });
      if (answer !== "approve" && answer !== "deny") return null;
      // "Stop" may be meant for a task, and "No, open the other file" is a request.
      const isMore = isStopDuringRun(words) || wordCount(words.trim()) > MAX_NO_WORDS;
      if (answer === "deny" && isMore) return null;
      const isInTime = spokenAnswerCounts({ armedAt: shownAt, heldSince, endedAt, answer });
      return isInTime ? answer : null;
    },
  };
}
