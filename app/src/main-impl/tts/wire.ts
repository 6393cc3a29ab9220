/**
 * NAME     wire: sets up text-to-speech
 * PURPOSE  One utterance plays at a time, through the hidden main window.
 * SCOPE    The `tts` feature.
 */
import { getTtsProvider } from "#main/tts/index.ts";
import { createTtsRefusalGate } from "#main/tts/gates/tts-failure.ts";
import { resolveTtsSettings } from "#main/tts/gates/tts-settings.ts";
import { registerTtsPlaybackIpc } from "#main/tts/ipc/playback.ts";
import { platform } from "#main/platform/index.ts";
import { isEnabled } from "#main/services/reliability/index.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { tellRefusal } from "../answer/failure-telling.ts";
import type { Core } from "../core/contract.ts";
import { createEvent } from "../core/events.ts";
import { createParts } from "../core/parts.ts";
import type { Needs } from "../wires.ts";
import type { Speech, Tts, TtsParts } from "./contract.ts";
import { lineLanguage } from "#main/tts/playback/line-language.ts";
import { createNarration } from "#main/tts/playback/narration.ts";
import { createNativeVoice } from "#main/tts/playback/native-voice.ts";
import { createOutputSilence } from "#main/tts/playback/output-silence.ts";
import { createPump } from "#main/tts/playback/pump.ts";
import { type Band, createSpeechRelay, type SpeechPhase } from "#main/tts/playback/relay.ts";

export const needs = ["answer"] as const;

const MUTED = "Your speakers are muted, so you won’t hear me.";
const MUTED_AGAIN_MS = 30_000;
/** How many recent answers can still be read aloud. */
const ANSWERS_KEPT = 16;

export function wire(core: Core, { answer }: Needs<typeof needs>): Tts {
  const { clock, send, status, voiceReport } = core;
  const { fleet } = core.overlays;
  const parts = createParts<TtsParts>("tts", { releaseThinkingHold: () => {} });
  const bandChanged = createEvent<Parameters<Band["set"]>>("bandChanged");
  const band: Band = { isVoice: false, set: bandChanged.emit };
  const muted = watchMuted(core);
  const tellOverlays = (channel: SpeechPhase, about: { gen: number }) =>
    fleet.forEachMoxelOverlay((win) => fleet.tellOverlay(win, channel, about));
  const _overlaySpeech = createSpeechRelay({
    band,
    liveGen: () => pump.state.gen,
    lesson: () => narration.lesson,
    releaseThinking: parts.releaseThinkingHold,
    tellOverlays,
  });
  const nativeVoice = createNativeVoice({
    sound: platform().sound,
    overlaySpeech: _overlaySpeech,
    send,
  });
  const pump = createPump({
    send,
    clock,
    report: voiceReport,
    overlaySpeech: _overlaySpeech,
    settings: () => lineSettings(core),
    voiceFor: getTtsProvider,
    gateway: () => core.models.account.gateway(),
    languageOf: (text, tag) => lineLanguage(text, tag, core.settings.getSettings().moxelLanguage),
    refusals: createTtsRefusalGate({ now: () => clock.now() }),
    tellRefusal: (_sentence, error) => tellRefusal(error, core),
    hold: () => parts.speechHold ?? null,
    inMeeting: status.inMeeting,
    isMuted: () => muted.now(),
    talkTurnId: status.talkTurnId,
    speakNative: nativeVoice.speakViaNativeFallback,
  });
  const narration = createNarration({
    clock,
    pump,
    band,
    ended(gen) {
      _overlaySpeech("overlay:speech-end", gen);
      voiceReport(gen, "ended"); // no more lines follow
    },
    caption: (win, text) =>
      void fleet.sendOverlayEvent(win, "overlay:caption", { text, spoken: false }),
    done: (win, id) => void fleet.tellOverlay(win, "overlay:narrate-done", { id }),
  });

  const { state, ...pumpMethods } = pump;
  const speech: Speech = {
    ...pumpMethods,
    _overlaySpeech,
    supersedeNarration: narration.supersede,
    _speakNarrateLine: narration._speakNarrateLine,
    hush() {
      narration.supersede();
      pump._stopTts();
      band.isVoice = false;
      tellOverlays("overlay:speech-end", { gen: state.gen }); // an interrupted lesson sends no end of its own
    },
    band,
  };
  core.overlays.parts.contribute({ narrator: narration });
  status.contribute({
    narrationPending: () => narration.lesson.isOpen(),
    willSpeak: () =>
      !status.inMeeting() &&
      !muted.asLastRead() &&
      getTtsProvider(lineSettings(core)).name !== "off",
  });

  const answers = new Set<string>();
  answer.typedParts.contribute({
    _rememberAnswerTurn(id: string) {
      answers.add(id);
      const [oldest] = answers;
      if (answers.size > ANSWERS_KEPT && oldest !== undefined) answers.delete(oldest);
    },
    releaseSpeakingHold() {
      band.isVoice = false;
    },
    _isSpoken: (text) => text !== "" && status.willSpeak(),
  });
  registerTtsPlaybackIpc({
    ...pumpMethods,
    channels: core.channels,
    fromTrustedFrame: core.fromTrustedFrame,
    _voiceReport: voiceReport,
    _overlaySpeech,
    _ttsEndWaiters: state.endWaiters,
    _answerTurnFor: (id) => (typeof id === "string" && answers.has(id) ? id : null),
    getTtsGen: () => state.gen,
    getTtsInSink: () => state.inSink,
    setTtsInSink(gen) {
      state.inSink = gen;
    },
  });
  core.onQuit("speech", () => void pump._stopTts());
  return { speech, onBandChanged: bandChanged.on, parts };
}

/** Read for every line, so that a change of voice takes effect at once. */
function lineSettings(core: Core) {
  const settings = core.settings.getSettings();
  const packaged = isRealPackaged();
  return resolveTtsSettings({ settings, packaged, env: process.env });
}

/** Detects muted speakers, and tells the user at most once in MUTED_AGAIN_MS. */
function watchMuted({ settings, clock, send }: Core) {
  const silence = createOutputSilence(() => platform().sound.outputVolumeRaw(), clock);
  const isOn = () => isEnabled("mutedSpeaker", settings.getSettings());
  let toldAt = -Infinity;
  return {
    asLastRead: () => isOn() && silence.wasSilent(),
    async now(): Promise<boolean> {
      if (!isOn() || !(await silence._readOutputSilent())) return false;
      if (clock.monotonic() - toldAt >= MUTED_AGAIN_MS) {
        toldAt = clock.monotonic();
        send("notice", { message: MUTED, kind: "warning" });
      }
      return true;
    },
  };
}
