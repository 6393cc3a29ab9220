/**
 * NAME     talk-hold: a talk hold from the keys to the routing, over a microphone and a recogniser that a test plays
 * PURPOSE  The modules of a hold are tested as they work together.
 * SCOPE    createTalkHoldRig; PHRASE, a phrase and the pause that ends it
 */
import { vi } from "vitest";
import { TALK_TAP_MAX_MS } from "#main/app/gates/talk-tap.ts";
import { NO_TURN_LOG } from "#main/diagnostics/turn-log.ts";
import { createSpeechHold } from "#main/moxel/gates/speech-hold.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
import { createTalkHold, type TalkHoldDeps } from "#main/moxel/talk/hold/chord-hold.ts";
import { createRelease } from "#main/moxel/talk/hold/chord-release.ts";
import type { HeardTurn } from "#main/moxel/talk/hold/heard-turn.ts";
import { createHoldDrawing } from "#main/moxel/talk/hold/talk-drawing.ts";
import { createTalkMic } from "#main/moxel/talk/hold/talk-mic.ts";
import { createTalkChord } from "#main/moxel/talk/hold/talk-tap.ts";
import { createTurnState } from "#main/moxel/talk/turn-state.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import type { Hold } from "#main/speech/ipc/hold-mic.ts";
import { SpokenLanguage } from "#main/speech/language-memory.ts";
import { openTalkStt } from "#main/speech/talk-stt/index.ts";
import { createTalkSupport } from "#main/speech/talk-support.ts";
import { createTestClock } from "./clock.ts";
import { steady } from "./sound.ts";
import { createTestTranscriber, feedFrames } from "./transcriber.ts";

/**
 * Spread into `say`, the two sounds are joined and sent as one stream, in this order.
 */
export const PHRASE = [steady(2000, 600), steady(40, 700)];

/** "panel" captures in the page, "notch" natively. */
export function createTalkHoldRig(
  surface: "notch" | "panel" = "notch",
  overrides: Partial<TalkHoldDeps> = {},
) {
  // One clock drives the questions, the drawing, the microphone, the hold and the keys, so a test
  // moves them all together with `advance`, and `isAtRest` can see whether a timer is left.
  const clock = createTestClock();
  const turn = createTurnState();
  const { lanes, uploads } = createTestTranscriber();
  const speechHold = createSpeechHold();
  const talkSupport = createTalkSupport();
  // The callbacks below write here what the app would have shown or done. `front` goes the other
  // way: a test sets it, and `lastApp` reads it anew at each call.
  const seen = {
    band: "idle",
    front: "com.test.mail",
    notices: [] as string[],
    routed: [] as HeardTurn[],
    pins: [] as unknown[],
    boxOpened: false,
    abandoned: 0,
    nativeFreed: 0,
    runReleased: 0,
    late: [] as string[],
    givenBack: [] as string[],
    /** What the character was told of the turn. */
    phases: [] as string[],
  };
  // A test sets `works` to false to have the microphone refuse. `open` is the listener that gets
  // the sound, or null when nothing records.
  const device = { starts: 0, works: true, open: null as Hold | null };
  const start = (listener: Hold) => {
    // Attempts that fail are counted too.
    device.starts += 1;
    device.open = device.works ? listener : null;
    return device.works;
  };
  const stop = () => {
    device.open = null;
    return true;
  };
  // The native microphone passes on a sink alone, but it ends up in the same `device` as the
  // page's, so `say` works for both surfaces.
  const native = {
    startMicCapture: (_: string, sink: Hold["sink"]) => start({ sink }),
    stopMicCapture: stop,
  };
  // The spy sees each turn, but `seen.routed` keeps those with words, so a silent hold shows up as
  // a call without an entry.
  const routeTurn = vi.fn(
    async (heard: HeardTurn) => heard.question.words && seen.routed.push(heard),
  );
  const questions = createQuestions(clock);
  // The release and the hold must get the same turn state and questions, since one settles what
  // the other began.
  const shared = {
    turn,
    questions,
    turnLog: NO_TURN_LOG,
    residentFeed: {
      // The new length of the list is above zero, so the phase counts as taken.
      turn: (phase: string) => seen.phases.push(phase) > 0,
      heard: () => true,
      mic: () => true,
    },
    notice: (message: string) => void seen.notices.push(message),
  };
  // `settle` goes into the hold below; the other two are handed to the test.
  const { settle, isTranscribing, endHandledTurn } = createRelease({
    ...shared,
    talkSupport,
    routeTurn,
    lastApp: () => seen.front,
    spokenLanguage: new SpokenLanguage(),
    holdThinking: () => (seen.band = "thinking"),
    idle: () => (seen.band = "idle"),
    // An error of the gateway is noted by its status, so 402 becomes "card 402"; other errors
    // leave the fallback line.
    tellSpokenFailure: (error, fallback) =>
      shared.notice(error instanceof GatewayError ? `card ${error.status}` : fallback),
    giveBack: (words) => seen.givenBack.push(words),
    armTurn: (question, heard) => void (question.language = heard),
    discardOpenPhase() {},
    discardTurn() {},
    showTranscript() {},
    endAnswer() {},
    releaseRun: () => (seen.runReleased += 1),
    hearLateStop: (words) => seen.late.push(words),
  });
  const drawn: unknown[] = [];
  const drawing = createHoldDrawing({
    clock,
    startSession: () => true,
    // The test fills `drawn` beforehand, and the end of the session hands it to the drawing, as if
    // it had been drawn during the hold.
    endSession: () => drawing.take(drawn),
    limits: () => ({ maxW: 800, maxH: 600 }),
    crop: async () => "picture",
    pin: (_picture, box) => seen.pins.push(box),
  });
  const mic = createTalkMic({
    clock,
    holdMic: {
      // The success of `start` becomes a number: 1 when the microphone opened, 0 when it refused.
      open: (_owner, listener) => Number(start(listener)),
      close: stop,
      watch(onTaken) {
        // The callback is put on the listener that is open now, so a test can call
        // `device.open.onReplaced` to play another owner taking the microphone. With nothing open,
        // it is dropped.
        if (device.open) device.open.onReplaced = onTaken;
        return () => {};
      },
      firstAt: () => null,
    },
    // Without a native microphone, the panel is left with `holdMic` above.
    nativeMic: () => (surface === "notch" ? native : null),
    nativeStopped: () => (seen.nativeFreed += 1),
    isMicFree: () => true,
  });
  const hold = createTalkHold({
    ...shared,
    clock,
    settle,
    speechHold,
    drawing,
    mic,
    isTalkOn: () => true,
    isMicRefused: () => false,
    talkEngine: () => "hosted-batch",
    // The lanes belong to the test transcriber, so the sound of a hold arrives in `uploads` and
    // waits for the test to answer it.
    openHoldStt: (engine, turnId) =>
      openTalkStt({ engine, turnId, lanes, clock, batchAllowed: true }),
    // The generation is raised before the question is opened, so its id carries the new number:
    // after 4 comes turn-5.
    beginTurn: () =>
      questions.begin(questions.open({ by: "keys", id: `turn-${++turn.talkTurnGen}` })),
    abandonTurn: () => (seen.abandoned += 1),
    showListening: (isOn) => (seen.band = isOn ? "listening" : "idle"),
    askToSignIn: () => shared.notice("sign in"),
    previewFrame() {},
    runHold: () => undefined,
    isRunLive: () => false,
    ...overrides,
  });
  const keys = createTalkChord({
    clock,
    turn,
    hold,
    surface: () => surface,
    holdMic: { warm() {}, cool() {} },
    mic,
    stopOwnListening: () => hold.closeTalkHold(),
    openTypingFromTap: () => (seen.boxOpened = true),
  });
  /** Holds the keys for long enough not to be a tap. */
  async function press(): Promise<void> {
    // The keys are still held when this resolves; the test has to let them go itself.
    keys.hold();
    await clock.advance(TALK_TAP_MAX_MS);
  }
  // `device.open` is looked up for each frame, so frames sent while nothing records are lost, also
  // when the microphone closes in the middle of a sound.
  const say = (...sounds: Buffer[]) =>
    feedFrames({ sendAudio: (frame) => device.open?.sink(frame) }, ...sounds);
  // Rest means that nothing is left over from a hold: no open microphone, no speech under way, no
  // timer on the clock and no drawing.
  const isAtRest = () =>
    !device.open && !speechHold.isUserSpeaking() && clock.waiting === 0 && !drawing.active();
  return {
    clock,
    turn,
    uploads,
    talkSupport,
    speechHold,
    seen,
    device,
    drawn,
    routeTurn,
    hold,
    keys,
    press,
    say,
    isAtRest,
    isTranscribing,
    endHandledTurn,
  };
}
