/**
 * NAME     wire-consent: connects the recording's consent card to the card surface and to spoken turns
 * PURPOSE  A new recording reminds the user to let everyone know, ahead of every other question.
 * SCOPE    The `recordingConsent` feature.
 */
import { createRecordingConsent } from "#main/notetaker/recording/consent-card.ts";
import { NOTES_LINES } from "#main/notetaker/words.ts";
import { createLog } from "#main/shared/log.ts";
import { createSayOrShow } from "#main/tts/playback/say-or-show.ts";
import type { Core } from "../core/contract.ts";
import type { Needs } from "../wires.ts";

export const needs = ["input", "tts", "agent", "notetaker"] as const;

const log = createLog("notetaker");
/** After the hold's own work, and while the user is still speaking. */
const WARM_UP_DELAY_MS = 400;

export function wire(core: Core, { input, tts, agent, notetaker }: Needs<typeof needs>): void {
  const { cards, send, clock, shell } = core;
  const { capturing } = notetaker;
  const say = createSayOrShow({
    ttsWillSpeak: core.status.ttsWillSpeak,
    speech: tts.speech,
    notice: (message) => send("notice", { message }),
  });
  const consent = createRecordingConsent({
    clock,
    cards,
    canAsk: () => cards.canAnswer() && !core.overlays.presenter.overlayHeld(),
    remind: () => void say(NOTES_LINES.letThemKnow),
    send,
    capturing,
    settings: () => core.settings.getSettings(),
    stop: () => void notetaker.applyListenState(false),
    stopByVoice: (how) => notetaker.notesByVoice("stop", how),
    copy(text) {
      shell.clipboard.writeText(text).then(
        () => send("notice", { message: NOTES_LINES.noticeCopied }),
        (error: unknown) => {
          log.warn("the notice was not copied:", error);
          send("notice", { message: NOTES_LINES.noticeNotCopied, kind: "warning" });
        },
      );
    },
  });
  input.onChordPressed((chord) => {
    if (chord === "talk") clock.after(WARM_UP_DELAY_MS, consent.warmUp);
  });
  notetaker.parts.contribute({ consent });
  agent.parts.contribute({ isRecordingAsking: consent.isOpen });
}
