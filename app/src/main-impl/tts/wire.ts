/**
 * NAME     wire: his voice
 * PURPOSE  whoever has him say something does it here, and one voice speaks at a time
 * SCOPE    services.speech, willSpeak and narrator; the channels of the window that plays him
 */
import { getTtsProvider } from "#main/tts/index.ts";
import { createTtsRefusalGate } from "#main/tts/gates/tts-failure.ts";
import { resolveTtsSettings } from "#main/tts/gates/tts-settings.ts";
import { registerTtsPlaybackIpc } from "#main/tts/ipc/playback.ts";
import { platform } from "#main/platform/index.ts";
import { isEnabled } from "#main/services/reliability/index.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import type { TypedTurnParts } from "#main/answer/lane.ts";
import { _tellRefusal } from "../answer/failure-telling.ts";
import type { Root } from "../root.ts";
import { _lineLanguage } from "#main/tts/playback/line-language.ts";
import { createNarration, type Narration } from "#main/tts/playback/narration.ts";
import { createOutputSilence } from "#main/tts/playback/output-silence.ts";
import { createPump, type Pump, type PumpDeps } from "#main/tts/playback/pump.ts";
import {
  type Band,
  createSpeechRelay,
  type OverlaySpeech,
  type SpeechPhase,
} from "#main/tts/playback/relay.ts";
import type {} from "../answer/wire.ts";
import type {} from "../home/wire.ts";
import type {} from "../models/wire.ts";
import type {} from "../overlay/wire.ts";
import type {} from "../settings/wire.ts";

export interface Speech extends Omit<Pump, "state"> {
  _overlaySpeech: OverlaySpeech;
  /** Silences the lines of a lesson that wait. */
  supersedeNarration: Narration["supersede"];
  _speakNarrateLine: Narration["_speakNarrateLine"];
  /** He falls silent in the middle of whatever he says, a lesson too. */
  hush(): void;
  /** The band beside him says "speaking" because he does; whoever claims the band clears this. */
  readonly band: Band;
}

declare module "../state.ts" {
  interface Services {
    speech: Speech;

    /** Knows which keys for talking are down. */
    speechHold: ReturnType<NonNullable<PumpDeps["hold"]>>;
    /** A call is being recorded for notes. */
    inMeeting: () => boolean;
    /** The spoken turn in flight. */
    talkTurnId: () => string | null;
    releaseThinkingHold: () => void;
  }
}

const MUTED = "Your speakers are muted, so you won’t hear me.";
const MUTED_AGAIN_MS = 30_000;
/** Answers that can still be read aloud. */
const ANSWERS_KEPT = 16;

export function onReady(root: Root): void {
  const { services, clock, send, voiceReport } = root;
  const band: Band = {
    isVoice: false,
    set: (phase) => services.home?.showVoice(phase),
  };
  const muted = watchMuted(root);
  const tellOverlays = (channel: SpeechPhase, about: { gen: number }) =>
    services.overlays?.forEachMoxelOverlay((win) =>
      services.overlays?.tellOverlay(win, channel, about),
    );
  const _overlaySpeech = createSpeechRelay({
    band,
    liveGen: () => pump.state.gen,
    lesson: () => narration.lesson,
    releaseThinking: () => services.releaseThinkingHold?.(),
    tellOverlays,
  });
  const pump = createPump({
    send,
    clock,
    report: voiceReport,
    overlaySpeech: _overlaySpeech,
    settings: () => lineSettings(root),
    voiceFor: getTtsProvider,
    gateway: () => services.modelAccount?.gateway() ?? null,
    languageOf: (text, tag) =>
      _lineLanguage(text, tag, services.settings?.getSettings().moxelLanguage),
    refusals: createTtsRefusalGate({ now: () => clock.now() }),
    tellRefusal: (_sentence, error) => _tellRefusal(error, root),
    hold: () => services.speechHold ?? null,
    inMeeting: () => services.inMeeting?.() ?? false,
    isMuted: () => muted.now(),
    talkTurnId: () => services.talkTurnId?.() ?? null,
  });
  const narration = createNarration({
    clock,
    pump,
    band,
    ended(gen) {
      _overlaySpeech("overlay:speech-end", gen);
      voiceReport(gen, "ended"); // nothing more is to come
    },
    caption: (win, text) =>
      void services.overlays?.sendOverlayEvent(win, "overlay:caption", { text, spoken: false }),
    done: (win, id) => void services.overlays?.tellOverlay(win, "overlay:narrate-done", { id }),
  });

  const { state, ...says } = pump;
  services.speech = {
    ...says,
    _overlaySpeech,
    supersedeNarration: narration.supersede,
    _speakNarrateLine: narration._speakNarrateLine,
    hush() {
      narration.supersede();
      pump._stopTts();
      band.isVoice = false;
      tellOverlays("overlay:speech-end", { gen: state.gen }); // a lesson's own end will never come
    },
    band,
  };
  services.narrator = narration;
  services.narrationPending = () => narration.lesson.isOpen();
  services.willSpeak = () =>
    !services.inMeeting?.() &&
    !muted.asLastRead() &&
    getTtsProvider(lineSettings(root)).name !== "off";

  const answers = new Set<string>();
  Object.assign(services.typedParts ?? {}, {
    _rememberAnswerTurn(id: string) {
      answers.add(id);
      const [oldest] = answers;
      if (answers.size > ANSWERS_KEPT && oldest !== undefined) answers.delete(oldest);
    },
    releaseSpeakingHold() {
      band.isVoice = false;
    },
    _isSpoken: (answer) => answer !== "" && services.willSpeak?.() === true,
  } satisfies Partial<TypedTurnParts>);
  registerTtsPlaybackIpc({
    ...says,
    channels: root.channels,
    fromTrustedFrame: root.fromTrustedFrame,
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
  root.onQuit("speech", () => void pump._stopTts());
}

/** Read anew for every line, so that another voice counts at once. */
function lineSettings({ services }: Root) {
  const settings = services.settings?.getSettings();
  const packaged = isRealPackaged();
  return resolveTtsSettings({ ...(settings && { settings }), packaged, env: process.env });
}

/** Tells the user, once in a while, that he would not be heard. */
function watchMuted({ services, clock, send }: Root) {
  const silence = createOutputSilence(() => platform().sound.outputVolumeRaw(), clock);
  const isOn = () => isEnabled("mutedSpeaker", services.settings?.getSettings());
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
