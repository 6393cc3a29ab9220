/**
 * NAME     wire-hold: sets up push-to-talk
 * PURPOSE  Holding the talk chord, or pressing Speak, opens the microphone; letting go hands the words to the routing.
 * SCOPE    The `hold` feature.
 */
import { loadNativeAudioAddon } from "#main/audio/native-capture.ts";
import { createTalkHold } from "#main/moxel/talk/hold/chord-hold.ts";
import { createRelease, type Release } from "#main/moxel/talk/hold/chord-release.ts";
import { createHoldDrawing, type HoldDrawing } from "#main/moxel/talk/hold/talk-drawing.ts";
import { createTalkMic, type MicAhead, type TalkMic } from "#main/moxel/talk/hold/talk-mic.ts";
import { createTalkChord } from "#main/moxel/talk/hold/talk-tap.ts";
import { platform } from "#main/platform/index.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { tellRefusalCard, tellSpokenFailure } from "../answer/failure-telling.ts";
import type { Core } from "../core/contract.ts";
import { createParts } from "../core/parts.ts";
import { isMicFree, isMicRefused } from "../input/dictation-chord.ts";
import type { Needs } from "../wires.ts";
import type { Hold, HoldParts } from "./hold-contract.ts";

export const needs = ["input", "stt", "tts", "talk", "home", "marking", "dictation"] as const;
type Features = Needs<typeof needs>;

const SIGN_IN = "Sign in to talk to Moxel.";

export function wire(core: Core, features: Features): Hold {
  const { clock, send, turnLog, notchHelper: notch } = core;
  const { input, stt, tts, talk, home, marking, dictation } = features;
  const { turn } = talk;
  const parts = createParts<HoldParts>("hold", {
    nativeCaptureStopped: () => {},
    hearLateStop: () => {},
    endConversation: () => false,
    routeTurn: () => Promise.reject(new Error("the routing feature did not start")),
  });
  const drawing = wireDrawing(core, features);
  const { settle, endHandledTurn, isTranscribing } = wireRelease(core, features, parts);
  const mic = wireMic(core, features, parts);
  const isTalkOn = () => core.settings.getSettings().talk.enabled === true;
  let heldAt = 0;

  const hold = createTalkHold({
    clock,
    turn,
    questions: core.questions,
    turnLog,
    drawing,
    settle,
    isMicRefused,
    mic,
    speechHold: core.speechHold,
    residentFeed: core.overlays.residentFeed,
    isTalkOn,
    talkEngine: stt.talkEngine,
    openHoldStt: stt.openHoldStt,
    beginTurn() {
      heldAt = clock.monotonic();
      // Only one of them can have the microphone.
      if (dictation.dictating()) dictation.stopDictation();
      talk.bargeInNewTurn();
      // The late end of the previous reply must not idle the band while it shows "listening".
      tts.speech.band.isVoice = false;
      talk.releaseThinkingHold();
      if (notch.activity() === "speaking") notch.setActivity("idle");
      talk.openTurn();
    },
    abandonTurn() {
      parts.runHold?.release();
      talk.engine.discard();
    },
    showListening(isOn) {
      if (isOn) notch.setActivity("listening");
      else if (notch.activity() === "listening" && !dictation.dictating())
        notch.setActivity("idle");
    },
    previewFrame: (chunk) => send("moxel:talk:audio-chunk", chunk),
    runHold: () => parts.runHold,
    isRunLive: core.busy.task,
    notice: (message, kind) => send("notice", { message, kind, rank: "answer", voice: "own" }),
    askToSignIn: () => tellRefusalCard(new GatewayError(401, "auth_required", SIGN_IN), core),
  });

  function stopOwnListening(): boolean {
    if (hold.clicked()) return true;
    if (!dictation.dictating()) return parts.endConversation();
    dictation.stopDictation();
    return true;
  }

  input.chords.contribute({
    talk: createTalkChord({
      clock,
      turn,
      hold,
      stopOwnListening,
      holdMic: input.holdMic,
      mic: {
        listenAhead: () => isTalkOn() && stt.talkEngine() && mic.listenAhead(),
        forgetAhead: () => mic.forgetAhead(),
      },
      surface: () => platform().overlay.notchSurface(),
      openTypingFromTap(pressedAt) {
        turnLog.begin({ via: "tap", since: clock.now() - pressedAt });
        tts.speech.band.isVoice = false;
        void home.openTyping({ byChord: true });
      },
    }),
  });
  dictation.onNativeCaptureStopped(parts.nativeCaptureStopped);
  // A step that brings its app to the front would take the next letters.
  home.onTyping((isTyping) => (isTyping ? parts.runHold?.typing() : parts.runHold?.release()));
  home.parts.contribute({ stopOwnListening, speakTapped: () => hold.notchSpeakTapped() });
  marking.parts.contribute({ talkDrawing: drawing });
  tts.parts.contribute({ settledLanguage: () => stt.spokenLanguage.current() });
  core.status.contribute({ talkHeldAt: () => heldAt });
  core.onAccountMove("forget", () => hold.dropHolds());
  core.onQuit("speech", () => hold.dropHolds());
  return { endHandledTurn, isHolding: () => hold.isHolding(), isTranscribing, parts };
}

function wireMic(core: Core, { input }: Features, parts: HoldParts): TalkMic & MicAhead {
  return createTalkMic({
    clock: core.clock,
    isMicFree: () => isMicFree(core),
    holdMic: input.holdMic,
    nativeStopped: parts.nativeCaptureStopped,
    nativeMic: loadNativeAudioAddon,
  });
}

function wireRelease(core: Core, { stt, talk, home }: Features, parts: HoldParts): Release {
  const { send, notchHelper: notch } = core;
  return createRelease({
    turn: talk.turn,
    questions: core.questions,
    turnLog: core.turnLog,
    lastApp: () => core.screen.frontApps.last().id,
    residentFeed: core.overlays.residentFeed,
    talkSupport: stt.talkSupport,
    spokenLanguage: stt.spokenLanguage,
    holdThinking: talk.holdThinking,
    idle() {
      talk.releaseThinkingHold();
      if (notch.activity() === "thinking") notch.setActivity("idle");
    },
    armTurn: talk.armTurn,
    discardOpenPhase: () => talk.engine.discard(),
    discardTurn: talk.discardTurn,
    showTranscript(heard) {
      if (heard.transcript) core.cards.questionAsked({ mayAnswer: true });
      send("moxel:talk:transcript", heard);
    },
    endAnswer: () => send("moxel:talk:answer:done", {}),
    notice(message, kind, isAnswered) {
      const voice = isAnswered ? undefined : "own";
      send("notice", { message, kind, rank: "answer", voice });
    },
    tellSpokenFailure: (error, fallback) => void tellSpokenFailure(error, fallback, core),
    giveBack: home.giveBack,
    routeTurn: parts.routeTurn,
    releaseRun: () => parts.runHold?.release(),
    hearLateStop: parts.hearLateStop,
  });
}

function wireDrawing(core: Core, { marking, talk }: Features): HoldDrawing {
  const { fleet } = core.overlays;
  return createHoldDrawing({
    clock: core.clock,
    startSession: () => marking.drawMode.enterDrawMode("talk"),
    endSession: () =>
      fleet.forEachMoxelOverlay((win) => fleet.tellOverlay(win, "overlay:draw-end")),
    limits() {
      const { size, scaleFactor } = core.shell.screen.getPrimaryDisplay();
      return { maxW: size.width * scaleFactor, maxH: size.height * scaleFactor };
    },
    crop: async (box) => core.screen.cropDataUrl(await core.screen.captureScreenshot(), box),
    pin: (picture, box) => talk.engine.pinRegion(picture, box),
  });
}
