/**
 * NAME     consent-card: reminds the user at every new recording to let everyone know
 * PURPOSE  The recording never waits for the card. Only its Stop, pressed or said, ends it.
 * SCOPE    createRecordingConsent, for the Notetaker's wiring
 */
import type { Settings } from "#bridge/types/settings.ts";
import { spokenAnswerCounts } from "#main/agents/cua/consent/spoken-consent.ts";
import type { Send } from "#main/app/channel-registry.ts";
import type { ShownCard } from "#main/overlay/card-desk/contract.ts";
import type { CardDesk } from "#main/overlay/card-desk/index.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import {
  CONSENT_OWNER,
  type ConsentCard,
  consentAnswer,
  consentCard,
  STILL_TEXT,
} from "../recording-notice/card.ts";
import { consentSpoken } from "../recording-notice/spoken.ts";
import type { RecordingConsent } from "../neighbours.ts";

interface Deps {
  clock: Pick<Clock, "now">;
  cards: Pick<CardDesk, "ask" | "lookAgain">;
  /** Cards can be shown and answered now. */
  canAsk: () => boolean;
  /** Says the reminder aloud. */
  remind: () => void;
  send: Send;
  settings: () => Pick<Settings, "notetakerConsentReminder" | "notetakerChatNotice">;
  capturing: () => boolean;
  stop: () => void;
  /** Stops, and says so aloud, or shows it to somebody who typed. */
  stopByVoice: (how: { isTyped: boolean }) => void;
  copy: (text: string) => void;
}

export interface RecordingConsentCard extends RecordingConsent {
  /** The card is on screen, or comes next. */
  readonly isOpen: () => boolean;
  /** Compiles the patterns for an answer that the user is speaking. They would delay it by up to 100 ms. */
  readonly warmUp: () => void;
}

interface Open {
  card: ConsentCard;
  shown: ShownCard;
  /** When it came on screen, in ms since 1970; null while it isn't there. */
  since: number | null;
}

const RESTATE_MIN_MS = 5000;

export function createRecordingConsent(deps: Deps): RecordingConsentCard {
  const { clock, cards, send, capturing } = deps;
  let open: Open | null = null;

  function show(card: ConsentCard): void {
    open?.shown.close();
    const shown = cards.ask({ owner: CONSENT_OWNER, rank: "reminder", card, isWanted: capturing });
    const one: Open = { card, shown, since: null };
    open = one;
    shown
      .onShown(() => void (one.since = clock.now()))
      .onCovered(() => void (one.since = null))
      .onAnswered(({ id }) => pressed(id))
      .onGone(() => {
        if (open === one) open = null;
      });
  }

  function pressed(id: string): void {
    const answer = consentAnswer(id, { capturing: capturing() });
    if (answer.act === "stop") deps.stop();
    if (answer.act === "copy") attempt(() => deps.copy(answer.text));
  }

  function noticeStillTaking(): void {
    const { card, since = null } = open ?? {};
    if (!card || since === null) return sayStillTaking();
    const [title = ""] = card.text.split("\n");
    const left = since + card.timeoutMs - clock.now();
    show({
      ...card,
      text: `${STILL_TEXT}\n${title}`,
      timeoutMs: Math.max(left, RESTATE_MIN_MS),
    });
  }

  function sayStillTaking(): void {
    send("notice", { message: STILL_TEXT });
  }

  return {
    noticeStillTaking,
    showConsentCard(fresh) {
      const settings = attempt(deps.settings);
      const reminder = settings?.notetakerConsentReminder !== false;
      const chatNotice = settings?.notetakerChatNotice !== false;
      const card = consentCard({ fresh, reminder, chatNotice });
      if (!card) return;
      show(card);
      if (reminder && !deps.canAsk()) attempt(deps.remind);
    },
    syncConsentCard: cards.lookAgain,
    noticeAnswerBySpeech(words, { heldSince, isTyped = false }) {
      // A "no" answers the question on screen, and must not end the recording while that is another one.
      if (!open || open.since === null || !capturing()) return false;
      const answer = consentSpoken(words, open.card);
      if (answer === "stop") {
        deps.stopByVoice({ isTyped });
        return true;
      }
      const armedAt = open.since;
      if (answer === "not-now" && spokenAnswerCounts({ armedAt, heldSince, answer: "deny" })) {
        open.shown.close();
        sayStillTaking();
        return true;
      }
      if (!isTyped) noticeStillTaking(); // a "no" may have been misheard
      return false;
    },
    isOpen: () => open !== null,
    warmUp: () => void consentSpoken("No, it’s fine.", open?.card ?? null),
  };
}
