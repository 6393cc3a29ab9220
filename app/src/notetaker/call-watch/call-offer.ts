/**
 * NAME     call-offer: the card that offers to take notes on a call
 * PURPOSE  Notes start only when the user presses the card's button, says yes to it, or asks for them.
 * SCOPE    createCallOffer, for the Notetaker's wiring
 */
import { matchCardAnswer, spokenAnswerCounts } from "#main/agents/cua/consent/spoken-consent.ts";
import { isStopDuringRun } from "#main/moxel/gates/after-stop/index.ts";
import type { ShownCard } from "#main/overlay/card-desk/contract.ts";
import type { CardDesk } from "#main/overlay/card-desk/index.ts";
import type { Clock } from "#main/shared/clock.ts";
import { wordCount } from "#main/shared/patterns.ts";
import type { CallOffer } from "../gates/call-watch.ts";
import { CALL_OFFER_OWNER, offerText } from "../gates/offer-text.ts";
import type { TalkHold } from "../neighbours.ts";
import type { AppIdentity } from "./app-identity.ts";

const OFFER_START = "nt-offer-start";
const OFFER_DISMISS = "nt-offer-dismiss";
const OFFER_MS = 45_000;
const MAX_NO_WORDS = 3;

const LABELS = { approve: "Take notes", deny: "Not now" } as const;

interface Deps {
  clock: Pick<Clock, "now">;
  ask: CardDesk["ask"];
  /** The title of the calendar's meeting, for a call on this site. */
  meetingTitle: (host: string) => string;
  callAppIdentity: (bundle: string) => Promise<AppIdentity>;
  /** The call is still on, and nothing records it. */
  isWanted: (callKey: string) => boolean;
  takeNotes: () => void;
}

export interface CallOffers {
  /** Resolves false if the call is over. */
  readonly showCallOffer: (offer: CallOffer) => Promise<boolean>;
  /** Ends the offer and takes its card down. Returns the offered call. */
  readonly take: () => string | null;
  /** Reads words as the answer to the card on screen. Null if they are none. */
  readonly answerIn: (words: string, hold: TalkHold) => "approve" | "deny" | null;
}

export function createCallOffer({
  clock,
  ask,
  meetingTitle,
  callAppIdentity,
  isWanted,
  takeNotes,
}: Deps): CallOffers {
  /** `since`: when the card came on screen; null while it isn't there. */
  let open: { call: string; shown: ShownCard; since: number | null } | null = null;

  function take(): string | null {
    const { call = null, shown } = open ?? {};
    open = null;
    shown?.close();
    return call;
  }

  return {
    take,
    async showCallOffer({ key, app, appBundle, host }) {
      const { name, appIcon } = await callAppIdentity(appBundle);
      if (!isWanted(key)) return false;
      take();
      const shown = ask({
        owner: CALL_OFFER_OWNER,
        rank: "question",
        isWanted: () => isWanted(key),
        card: {
          icon: "ask",
          kind: "ask",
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
        },
      });
      const one: typeof open = { call: key, shown, since: null };
      open = one;
      shown
        .onShown(() => void (one.since = clock.now()))
        .onCovered(() => void (one.since = null))
        .onAnswered(({ id }) => id === OFFER_START && takeNotes())
        .onGone(() => {
          if (open === one) open = null;
        });
      return true;
    },
    answerIn(words, { heldSince, endedAt }) {
      const armedAt = open?.since ?? null;
      if (armedAt === null) return null;
      const answer = matchCardAnswer(words, { labels: LABELS, verb: "take" });
      if (answer !== "approve" && answer !== "deny") return null;
      // "Stop" may be meant for a task, and "No, open the other file" is a request.
      const isMore = isStopDuringRun(words) || wordCount(words.trim()) > MAX_NO_WORDS;
      if (answer === "deny" && isMore) return null;
      const isInTime = spokenAnswerCounts({ armedAt, heldSince, endedAt, answer });
      return isInTime ? answer : null;
    },
  };
}
