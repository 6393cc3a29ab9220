/**
 * NAME     consent-card: reminds the user at every new recording to let everyone know
 * PURPOSE  The recording never waits for the card. Only its Stop, pressed or said, ends it.
 * SCOPE    createRecordingConsent, for the Notetaker's wiring
 */
import type { Settings } from "#bridge/types/settings.ts";
import { spokenAnswerCounts } from "#main/agents/cua/consent/spoken-consent.ts";
import type { Send } from "#main/app/channel-registry.ts";
import { attempt } from "#main/shared/errors.ts";
import { CONSENT_IDS, consentAnswer, consentCard, stillText } from "../recording-notice/card.ts";
import { consentSpoken } from "../recording-notice/spoken.ts";
import type { RecordingConsent } from "../neighbours.ts";
import type { ConsentKeeper } from "./consent-keeper.ts";

interface Deps {
  keeper: ConsentKeeper;
  send: Send;
  settings: () => Pick<Settings, "notetakerConsentReminder" | "notetakerChatNotice">;
  capturing: () => boolean;
  stop: () => void;
  /** Stops, and says so aloud. */
  stopByVoice: () => void;
  copy: (text: string) => void;
}

export interface RecordingConsentCard extends RecordingConsent {
  /** The user has pressed the button with this id. */
  pressed(id: string): void;
  /** Compiles the patterns for an answer that the user is speaking. They would delay it by up to 100 ms. */
  readonly warmUp: () => void;
}

export function createRecordingConsent(deps: Deps): RecordingConsentCard {
  const { keeper, send, capturing } = deps;

  function noticeStillTaking(): void {
    if (!keeper.restate()) sayStillTaking();
  }

  function sayStillTaking(): void {
    send("notice", { message: stillText(), priority: "consent" });
  }

  return {
    noticeStillTaking,
    showConsentCard(fresh) {
      const settings = attempt(deps.settings);
      const reminder = settings?.notetakerConsentReminder !== false;
      const chatNotice = settings?.notetakerChatNotice !== false;
      const card = consentCard({ fresh, reminder, chatNotice });
      if (card) keeper.start(card, { reminder });
    },
    syncConsentCard: () => void keeper.holds(),
    noticeAnswerBySpeech(words, { heldSince }) {
      const card = capturing() ? keeper.card() : null;
      if (!card) return false;
      const answer = consentSpoken(words, card);
      if (answer === "stop") {
        deps.stopByVoice();
        return true;
      }
      const armedAt = keeper.since();
      if (answer === "not-now" && spokenAnswerCounts({ armedAt, heldSince, answer: "deny" })) {
        keeper.answered();
        sayStillTaking();
        return true;
      }
      noticeStillTaking();
      return false;
    },
    warmUp: () => void consentSpoken("Stop taking notes.", keeper.card()),
    pressed(id) {
      keeper.answered();
      const answer = consentAnswer(id, { capturing: capturing() });
      if (answer.act === "stop") deps.stop();
      if (answer.act === "copy") attempt(() => deps.copy(answer.text));
    },
  };
}

export const CONSENT_ANSWERS = Object.values(CONSENT_IDS);
