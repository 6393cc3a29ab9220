/**
 * NAME     wire-utterance: sets up the talk status and the transcription of one recorded utterance
 * PURPOSE  Pages can ask whether the talk chord will work, and take a spoken question without it.
 * SCOPE    The `utterance` feature.
 */
import { cleanupKeepsFidelity, correctTranscript } from "#main/dictation/transcript-correction.ts";
import { registerTalkStatusIpc } from "#main/moxel/ipc/talk-status.ts";
import { registerTranscribeIpc } from "#main/moxel/ipc/transcribe.ts";
import { platform } from "#main/platform/index.ts";
import { createLog } from "#main/shared/log.ts";
import { transcribePcm } from "#main/speech/backends/gateway-batch.ts";
import { reportRefusal } from "../answer/failure-telling.ts";
import type { Core } from "../core/contract.ts";
import type { Needs } from "../wires.ts";

export const needs = ["input", "stt"] as const;
export const optional = ["onDevice"] as const;

const log = createLog("transcribe");

const HEAR_MS = 25_000;

export function wire(
  core: Core,
  { input, stt, onDevice }: Needs<typeof needs, typeof optional>,
): object {
  const { settings, screen, models, state, status } = core;

  async function hearHosted(pcm: Float32Array): Promise<string> {
    const heard = await transcribePcm({
      pcm,
      lanes: stt.sttLanes(),
      lane: "dictation",
      sessionId: await stt.dictationSessionId(),
      language: stt.sttPin(),
      languagePrior: stt.languagePrior(),
      terms: stt.batchTerms(),
      deadlineMs: HEAR_MS,
    });
    const durationMs = (heard.durationS ?? 0) * 1000;
    stt.spokenLanguage.observe({ ...heard, source: heard.languageSource, durationMs });
    return heard.text;
  }

  registerTalkStatusIpc({
    ...core,
    axTrusted: (prompt) => platform().permissions.axTrusted(prompt),
    getSettings: () => settings.getSettings(),
    getInputTap: () => input.tap.open(),
  });
  registerTranscribeIpc({
    ...core,
    recogniser() {
      if (stt.sttRoute("dictation").engine !== "on-device") return hearHosted;
      return onDevice?.status().ready ? (pcm) => onDevice.transcribe(pcm) : null;
    },
    async cleanUp(words) {
      const now = settings.getSettings();
      const provider = models.createProvider(now);
      if (!now.transcriptCorrection || !provider.ready) return words;
      const cleaned = await correctTranscript(words, {
        provider,
        mode: "dictation",
        level: now.dictationCleanupLevel,
        sessionId: await stt.dictationSessionId(),
        vocabulary: stt.batchTerms(now),
        language: stt.sttPin(),
        onSkip: (reason) => log.debug("the clean-up was skipped:", reason),
      });
      return cleanupKeepsFidelity(words, cleaned) ? cleaned : words;
    },
    // The user pressed the button in the main window, and has moved to another app's field since.
    async mayType() {
      const { win } = state;
      if (!win || win.isDestroyed() || !win.isVisible() || win.isFocused()) return false;
      return !status.dictating() && (await screen.textInput.readFieldContext()).ok;
    },
    type: (words) => screen.textInput.insertText(words, { collapseNewlines: true }),
    reportRefusal: (error) => reportRefusal(error, core),
  });
  return {};
}
