/**
 * NAME     wire: sets up text-to-speech
 * PURPOSE  One utterance plays at a time, through the hidden main window.
 * SCOPE    The `tts` feature.
 */
import { join } from "node:path";
import type { Question } from "#main/moxel/question/question.ts";
import { narrateLineWait } from "#main/moxel/talk/narrate-wait.ts";
import { platform } from "#main/platform/index.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { attempt } from "#main/shared/errors.ts";
import { logDebugLine } from "#main/shared/log.ts";
import { lineTiming } from "#main/tts/cartesia.ts";
import { createTtsRefusalGate } from "#main/tts/gates/tts-failure.ts";
import { resolveTtsSettings } from "#main/tts/gates/tts-settings.ts";
import { getTtsProvider } from "#main/tts/index.ts";
import { registerTtsEnvelopeIpc } from "#main/tts/ipc/envelope.ts";
import { registerTtsPlaybackIpc } from "#main/tts/ipc/playback.ts";
import { createLineCache } from "#main/tts/line-cache.ts";
import { createFixedLineStore } from "#main/tts/playback/fixed-line-store.ts";
import { lineLanguage } from "#main/tts/playback/line-language.ts";
import { createNarration } from "#main/tts/playback/narration.ts";
import { createNativeVoice, renderNativeWav } from "#main/tts/playback/native-voice.ts";
import { createPrefetcher } from "#main/tts/playback/prefetch.ts";
import { createPump } from "#main/tts/playback/pump.ts";
import { type Band, createSpeechRelay, type SpeechPhase } from "#main/tts/playback/relay.ts";
import type { LineCache } from "#main/tts/playback/rendered-audio.ts";
import { createSpeakFields } from "#main/tts/playback/speak-fields.ts";
import { attachSonicTiming, createTtsTiming } from "#main/tts/timing.ts";
import { systemVoice } from "#main/tts/system.ts";
import { BACKGROUND, tellRefusalCard } from "../answer/failure-telling.ts";
import type { Core } from "../core/contract.ts";
import { createEvent } from "../core/events.ts";
import { createParts } from "../core/parts.ts";
import type { Needs } from "../wires.ts";
import type { Speech, Tts, TtsParts } from "./contract.ts";
import { wireOutput } from "./output.ts";

export const needs = ["answer"] as const;

export function wire(core: Core, { answer }: Needs<typeof needs>): Tts {
  const { clock, secrets, speechHold, status, voiceReport } = core;
  const { fleet, residentFeed } = core.overlays;
  const inMeeting = () => speechHold.isOpen("recording");
  /** The question whose answer the user has silenced. Its drawing goes on, with subtitles. */
  let silenced: Question | null = null;
  const isSilenced = () => silenced !== null && silenced === core.questions.current();
  const parts = createParts<TtsParts>("tts", {
    releaseThinkingHold: () => {},
    settledLanguage: () => null,
  });
  const bandChanged = createEvent<Parameters<Band["set"]>>("bandChanged");
  const lineBegun = createEvent<[text: string]>("line");
  const speechRelayed = createEvent<[channel: SpeechPhase]>("speech");
  const band: Band = { isVoice: false, set: bandChanged.emit };
  const { sound } = platform();
  const output = wireOutput(core, sound);
  const voices = wireVoices(core, parts, (voice, rev) => cache.noteLineRev(voice, rev));
  const lineCacheStore = createLineCache({ dir: join(core.dataFolder, "tts-cache"), clock });
  const cache: LineCache = createFixedLineStore(lineCacheStore, voices.devVoice);
  const prefetch = createPrefetcher({
    ...voices,
    clock,
    secrets,
    cache,
    renderNativeWav,
    wasMuted: () => output.wasMuted() || isSilenced(),
    voiceFor: getTtsProvider,
    inMeeting,
  });
  core.liveSettings.onSaved(({ keys }) => {
    if (!keys.includes("tts")) return;
    prefetch.discardAcks();
    if (!hasVoice()) pump.stopTts("tts-off");
  });
  const voiceName = () => attempt(() => getTtsProvider(voices.settings()).name);
  const forceNative = !isRealPackaged() && process.env["OTTERVALE_TTS_NATIVE"] === "1";
  const refusals = createTtsRefusalGate({ now: () => clock.now() });

  const sendToOverlays = (channel: SpeechPhase, about: { gen: number }) =>
    fleet.forEachMoxelOverlay((win) => fleet.tellOverlay(win, channel, about));
  const overlaySpeech = createSpeechRelay({
    band,
    liveGen: () => pump.state.gen,
    lesson: () => narration.lesson,
    releaseThinking: parts.releaseThinkingHold,
    onSpeech: speechRelayed.emit,
    sendToOverlays,
  });
  const envelope = registerTtsEnvelopeIpc({
    ...core,
    isLiveGen: (gen) => gen === pump.state.gen || gen === output.door.liveGen(),
    relay: residentFeed.envelope,
    now: () => clock.now(),
  });
  const pump = createPump({
    ...output,
    ...voices,
    clock,
    secrets,
    overlaySpeech,
    express(text, gen, language) {
      lineBegun.emit(text);
      residentFeed.says(text, gen, language);
    },
    forceNative,
    refusals,
    report: voiceReport,
    cache,
    voiceFor: getTtsProvider,
    inMeeting,
    speechHold,
    isSilenced,
    fellSilent() {
      if (band.isVoice) band.set("thinking");
    },
    reportRefusal: (error) => tellRefusalCard(error, core, BACKGROUND), // the answer itself stays on screen
    speakNative: createNativeVoice({
      clock,
      sound,
      overlaySpeech,
      envelope: envelope.native,
      voiceNamed: (language) => systemVoice.voiceNamed(language),
    }),
  });
  attachSonicTiming(lineTiming, { timing: createTtsTiming(), log: logDebugLine });
  const narration = createNarration({
    clock,
    secrets,
    pump,
    band,
    prefetcher: prefetch,
    languageOf: voices.languageOf,
    isMetered: () => (voiceName() ?? "managed") === "managed",
    ended(gen) {
      overlaySpeech("overlay:speech-end", gen);
      voiceReport(gen, "ended"); // no more lines follow
    },
    caption: (win, text) =>
      void fleet.sendOverlayEvent(win, "overlay:caption", { text, spoken: false }),
    done: (win, id) => void fleet.tellOverlay(win, "overlay:narrate-done", { id }),
  });

  const hasVoice = () => forceNative || (voiceName() ?? "off") !== "off";
  const speech: Speech = {
    ...pump,
    band,
    overlaySpeech,
    isNarrating: narration.isNarrating,
    sayClosingLine: narration.sayClosingLine,
    skipLines: narration.skipLines,
    supersedeNarration: narration.supersede,
    readOutputSilent: output.isMuted,
    warmUp() {
      if (hasVoice()) output.warmUp();
    },
    silenceAnswer() {
      silenced = core.questions.current();
      const wasSpeaking = pump.stopTts();
      // A lesson that goes on does not end the status by itself.
      if (band.isVoice) band.set("idle");
      band.isVoice = false;
      return wasSpeaking;
    },
    hush() {
      narration.supersede();
      if (pump.stopTts()) return;
      // A lesson that is interrupted between two lines, or while nobody hears it, sends no end of its own.
      band.isVoice = false;
      parts.releaseThinkingHold();
      sendToOverlays("overlay:speech-end", { gen: pump.state.gen });
    },
  };
  speechHold.addSpeaker(() => pump.isSpeaking() || narration.lesson.isOpen());
  speechHold.onOpened((microphone) => {
    if (microphone === "conversation") return; // muted while Moxel speaks
    pump.stopTts(microphone === "recording" ? "meeting-live" : "superseded");
  });
  core.overlays.parts.contribute({ narrator: narration });
  core.cards.parts.contribute({
    withoutCard: {
      async say(sentence, how) {
        const options = { ...how, language: "en", whenHeld: "keep" } as const;
        const wait = narrateLineWait(await pump.playTtsForText(sentence, null, options));
        if (wait !== "playback") return wait === "none";
        const { gen } = pump.state;
        await pump.awaitPlaybackEnd(gen);
        return pump.state.unheardGen !== gen;
      },
      caption(text) {
        const win = fleet.ensureMoxelOverlay();
        if (win) fleet.sendOverlayEvent(win, "overlay:caption", { text, spoken: false });
      },
    },
  });
  status.contribute({
    narrationPending: () => narration.lesson.isOpen(),
    ttsWillSpeak: () => !inMeeting() && !output.wasMuted() && hasVoice(),
  });
  registerTtsPlaybackIpc({
    ...core,
    sink: {
      report: (gen, state) => output.door.report(gen, state),
      stopAll: () => speech.silenceAnswer() || output.door.stopAll(),
    },
  });
  answer.onAnswer((moment) => {
    if (moment === "first-word") speech.warmUp();
  });
  answer.typedParts.contribute({
    releaseSpeakingHold() {
      speech.band.isVoice = false;
    },
    isSpoken: (text) => text !== "" && status.ttsWillSpeak(),
  });
  core.onQuit("speech", () => void pump.stopTts());
  core.onQuit("speech", prefetch.discardTurnPrefetches);
  return {
    speech,
    voices,
    prefetch,
    refusals,
    parts,
    sink: output.door,
    onBandChanged: bandChanged.on,
    onLine: lineBegun.on,
    onSpeech: speechRelayed.on,
  };
}

/** Everything is read again for every line, so that a change of voice takes effect at once. */
function wireVoices(
  { settings, models, questions }: Core,
  parts: TtsParts,
  noteLineRev: LineCache["noteLineRev"],
): Tts["voices"] {
  const build = { packaged: isRealPackaged(), env: process.env };
  return {
    ...createSpeakFields({
      ...build,
      gateway: () => models.account.gateway(),
      talkTurnId: () => questions.current()?.id ?? null,
      noteLineRev,
    }),
    settings: () => resolveTtsSettings({ ...build, settings: settings.getSettings() }),
    languageOf: (text, tag) =>
      lineLanguage(text, tag, {
        pin: settings.getSettings().moxelLanguage,
        settled: parts.settledLanguage(),
      }),
  };
}
