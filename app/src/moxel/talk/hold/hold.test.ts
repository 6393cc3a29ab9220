/*
 * Joins the keys, the hold, the microphone, the drawing and the release, and checks the way from a
 * key press to a routed question. `setUp` builds the chain anew for each test, with fakes for the
 * device, the uploads and the routing. Control goes from `keys` to `hold`, which takes frames
 * through `device.open` and gives the ended hold to `settle`; that awaits the words and calls
 * `routeTurn`. Tests feed sound, answer uploads and advance the clock, then read the outcome in
 * `seen`.
 */
import { EventEmitter } from "node:events";
import { describe, expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { steady } from "#dev/test-kit/sound.ts";
import { createTestTranscriber, feedFrames } from "#dev/test-kit/transcriber.ts";
import { TALK_TAP_MAX_MS } from "#main/app/gates/talk-tap.ts";
import { NO_TURN_LOG } from "#main/diagnostics/turn-log.ts";
import { createSpeechHold } from "#main/moxel/gates/speech-hold.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import type { Hold } from "#main/speech/ipc/hold-mic.ts";
import { SpokenLanguage } from "#main/speech/language-memory.ts";
import type { SttEvents } from "#main/speech/stt-session.ts";
import { openTalkStt } from "#main/speech/talk-stt/index.ts";
import { createTalkSupport } from "#main/speech/talk-support.ts";
import { createTurnState } from "../turn-state.ts";
import { createTalkHold, type TalkHoldDeps } from "./chord-hold.ts";
import { createRelease } from "./chord-release.ts";
import type { HeardTurn } from "./heard-turn.ts";
import { HOLD_WORDS } from "./hold-words.ts";
import { createHoldDrawing } from "./talk-drawing.ts";
import { createTalkMic } from "./talk-mic.ts";
import { createTalkChord } from "./talk-tap.ts";

/**
 * 600 ms of voice, then the 700 ms of quiet that end a phrase. One lasts 1300 ms and two last
 * 2600, which the durations given to `keys.release` match.
 */
const PHRASE = [steady(2000, 600), steady(40, 700)];

/** The whole road from the keys to the routing. "panel" captures in the page, "notch" natively. */
function setUp(surface: "notch" | "panel" = "notch", overrides: Partial<TalkHoldDeps> = {}) {
  // Shared by the parts below, so one `advance` moves them together and `clock.waiting` shows a
  // timer that was left behind.
  const clock = createTestClock();
  const turn = createTurnState();
  const { lanes, uploads } = createTestTranscriber();
  const speechHold = createSpeechHold();
  const talkSupport = createTalkSupport();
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
  };
  // `open` is the listener that gets the frames, null while the microphone is closed. `starts`
  // counts failed attempts too.
  const device = { starts: 0, works: true, open: null as Hold | null };
  const start = (listener: Hold) => {
    device.starts += 1;
    device.open = device.works ? listener : null;
    return device.works;
  };
  const stop = () => {
    device.open = null;
    return true;
  };
  // Passes on the sink alone, so a native listener has no `onFailed`, and gets its `onReplaced`
  // through `watch` below.
  const native = {
    startMicCapture: (_: string, sink: Hold["sink"]) => start({ sink }),
    stopMicCapture: stop,
  };
  // Turns without words reach the routing too but are not recorded, so an empty `seen.routed` does
  // not mean that `routeTurn` was not called.
  const routeTurn = vi.fn(
    async (heard: HeardTurn) => heard.question.words && seen.routed.push(heard),
  );
  const questions = createQuestions(clock);
  // The hold and the release must have the same `turn`: a new hold raises `talkTurnGen`, and a
  // release that is still waiting compares it to learn that it has been overtaken.
  const shared = {
    turn,
    questions,
    turnLog: NO_TURN_LOG,
    residentFeed: { turn: () => true, heard: () => true, mic: () => true },
    notice: (message: string) => void seen.notices.push(message),
  };
  const { settle, isTranscribing } = createRelease({
    ...shared,
    talkSupport,
    routeTurn,
    lastApp: () => seen.front,
    spokenLanguage: new SpokenLanguage(),
    holdThinking: () => (seen.band = "thinking"),
    idle: () => (seen.band = "idle"),
    // A gateway error shows up as its status, such as "card 402", and any other error as the
    // fallback, so `notices` tells the two apart.
    tellSpokenFailure: (error, fallback) =>
      shared.notice(error instanceof GatewayError ? `card ${error.status}` : fallback),
    giveBack: (words) => seen.givenBack.push(words),
    // `heard` is the language of the turn here, not its words.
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
    // The points are handed over when the session ends, so a test must push them into `drawn`
    // before it releases the keys.
    endSession: () => drawing.take(drawn),
    limits: () => ({ maxW: 800, maxH: 600 }),
    crop: async () => "picture",
    pin: (_picture, box) => seen.pins.push(box),
  });
  const mic = createTalkMic({
    clock,
    holdMic: {
      open: (_owner, listener) => Number(start(listener)),
      close: stop,
      watch(onTaken) {
        if (device.open) device.open.onReplaced = onTaken;
        return () => {};
      },
      firstAt: () => null,
    },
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
    openHoldStt: (engine, turnId) =>
      openTalkStt({ engine, turnId, lanes, clock, batchAllowed: true }),
    // The number goes up before the id is built, so the first turn is "turn-1" and the second
    // "turn-2". This is also what makes an earlier release stale.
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
    keys.hold();
    await clock.advance(TALK_TAP_MAX_MS);
  }
  // `device.open` is read for each frame, so sound after the microphone has closed is lost.
  // Feeding takes no clock time: a test in which time passes as well must call `advance`.
  const say = (...sounds: Buffer[]) =>
    feedFrames({ sendAudio: (frame) => device.open?.sink(frame) }, ...sounds);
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
  };
}

test("is transcribing from the end of the hold until its words are known, and not while they are answered", async () => {
  const { keys, press, say, uploads, clock, isTranscribing, routeTurn } = setUp();
  routeTurn.mockReturnValue(new Promise(() => {}));
  await press();
  say(steady(2000, 1500));
  const during = [isTranscribing()];
  keys.release(1600);
  during.push(isTranscribing());
  uploads[0]?.answer("make it shorter");
  await clock.advance(0);
  expect([...during, isTranscribing()]).toEqual([false, true, false]);
  expect(routeTurn).toHaveBeenCalledOnce();
});

test("listens from the first frame, then routes the words with the area that was dragged over", async () => {
  const { keys, press, say, seen, speechHold, uploads, clock, drawn, isAtRest } = setUp();
  await press();
  // The user counts as speaking before there is a frame, while the band waits for the first one.
  expect([seen.band, speechHold.isUserSpeaking()]).toEqual(["idle", true]);
  say(steady(2000, 1500));
  expect(seen.band).toBe("listening");
  drawn.push([
    [100, 50],
    [900, 250],
  ]);
  keys.release(1600);
  // The front app changes only after the release, so `overApp` must have been read before the
  // words were awaited.
  seen.front = "com.test.table";
  uploads[0]?.answer("yeh kya hai", { language: "hi" });
  await clock.advance(0);
  // The drag ends at x 900, past the limit of 800, and the box is cut there: 800 - 100 = 700 wide
  // and 250 - 50 = 200 high.
  expect(seen).toMatchObject({
    band: "thinking",
    notices: [],
    pins: [{ x: 100, y: 50, w: 700, h: 200 }],
    routed: [
      {
        question: { id: "turn-1", words: "yeh kya hai", language: "hi" },
        durationMs: 1600,
        overApp: "com.test.mail",
      },
    ],
  });
  expect(isAtRest()).toBe(true);
});

describe("a hold that cannot open", () => {
  test.each([
    { name: "talk is off", change: { isTalkOn: () => false }, chord: [], button: [HOLD_WORDS.off] },
    { name: "signed out", change: { talkEngine: () => null }, chord: ["sign in"] },
    { name: "no permission", change: { isMicRefused: () => true }, chord: [HOLD_WORDS.micRefused] },
    { name: "no microphone", change: {}, chord: [HOLD_WORDS.noMicrophone] },
  ])("$name: says so once and interrupts nothing", async ({ change, chord, button = chord }) => {
    const { keys, press, hold, seen, device, turn, isAtRest } = setUp("notch", change);
    device.works = false;
    await press();
    keys.release(2000);
    hold.notchSpeakTapped();
    expect(seen.notices).toEqual([...chord, ...button]);
    // `talkTurnGen` is still 0, so no turn was begun. A hold that cannot open must not overtake a
    // turn that is still being answered.
    expect([seen.band, turn.talkHoldAt, turn.talkTurnGen, isAtRest()]).toEqual([
      "idle",
      0,
      0,
      true,
    ]);
  });
});

describe("a bad hearing", () => {
  const BROKEN = new GatewayError(500, "internal");
  // The sound decides the first three rows: level 40 is mere quiet and needs no notice, level 0 is
  // no sound at all, and 200 ms of voice in a hold of 2600 ms means that a part was missed. The
  // others use two phrases, hence up to two outcomes.
  test.each([
    { name: "a quiet room", sounds: [steady(40, 2000)], outcomes: [], notices: [] },
    {
      name: "a muted microphone",
      sounds: [steady(0, 2000)],
      outcomes: [],
      notices: [HOLD_WORDS.noSound],
    },
    {
      name: "a microphone that missed most of the words",
      sounds: [steady(2000, 200)],
      outcomes: [],
      notices: [HOLD_WORDS.unheard],
    },
    { name: "no words in the sound", outcomes: ["", ""], notices: [HOLD_WORDS.unheard] },
    {
      name: "a lost phrase",
      outcomes: ["share it", BROKEN],
      notices: [HOLD_WORDS.partial],
      words: ["share it"],
    },
    {
      name: "a refusal",
      outcomes: ["share it", new GatewayError(402, "credits")],
      notices: ["card 402"],
    },
    {
      name: "an old gateway",
      outcomes: ["", new GatewayError(400, "session_required")],
      notices: [HOLD_WORDS.unheard],
    },
    { name: "a timeout", outcomes: [], notices: [HOLD_WORDS.unheard] },
  ])("$name", async ({ name, sounds = [...PHRASE, ...PHRASE], outcomes, notices, words = [] }) => {
    const { keys, press, say, seen, uploads, clock, talkSupport } = setUp();
    await press();
    say(...sounds);
    keys.release(2600);
    for (const [index, outcome] of outcomes.entries()) {
      if (typeof outcome === "string") uploads[index]?.answer(outcome);
      else uploads[index]?.fail(outcome);
    }
    // An upload that got no outcome is given up within these 20 seconds, which the timeout row
    // depends on.
    await clock.advance(20_000);
    expect(seen.notices).toEqual(notices);
    expect(seen.routed.map(({ question }) => question.words)).toEqual(words);
    // `every` is true for an empty list, so this tells something only in the row of the lost
    // phrase.
    expect(seen.routed.every(({ isIncomplete }) => isIncomplete)).toBe(true);
    expect(seen.band).toBe(words.length > 0 ? "thinking" : "idle");
    expect(talkSupport.supported()).toBe(name !== "an old gateway");
  });
});

test.each([
  { name: "a voice", level: 2000, notices: [HOLD_WORDS.unheard] },
  { name: "a quiet room", level: 40, notices: [] },
])("a live stream that returns no words for $name", async ({ level, notices }) => {
  const socket = Object.assign(new EventEmitter<SttEvents>(), {
    sendAudio() {},
    flushAndClose: async () => "",
    close() {},
  });
  // For an engine other than "hosted-batch", an empty result alone is no sign of lost words. The
  // length of the voice decides: 900 ms at level 2000 is enough for "unheard", and at level 40
  // there is none to count.
  const stream = {
    engine: "direct-stream",
    batchAllowed: false,
    createSocket: () => socket,
  } as const;
  const { keys, press, say, seen, clock } = setUp("notch", {
    openHoldStt: (_engine, turnId) => openTalkStt({ ...stream, turnId, lanes: null }),
  });
  await press();
  await clock.advance(0);
  say(steady(level, 900));
  keys.release(900);
  await clock.advance(0);
  expect(seen).toMatchObject({ notices, routed: [], band: "idle" });
});

test.each(["notch", "panel"] as const)(
  "%s: reopens a dead microphone once in every hold",
  async (surface) => {
    const { keys, press, seen, device, clock } = setUp(surface);
    // Each hold makes two starts, the first one and a single retry when no frame comes. The second
    // hold has a retry of its own, so the total goes from 2 to 4.
    for (const starts of [2, 4]) {
      await press();
      await clock.advance(5000);
      expect([device.starts, seen.band]).toEqual([starts, "idle"]);
      keys.release(5000);
      await clock.advance(0);
    }
    expect(seen.notices).toEqual([HOLD_WORDS.noFrames, HOLD_WORDS.noFrames]);
  },
);

// `onFailed` keeps what was said, so the words are routed and the cause is told. `onReplaced`
// gives the hold up without a notice and abandons its turn.
test.each([
  { surface: "panel", event: "onFailed", notices: [HOLD_WORDS.noMicrophone], routed: 1 },
  {
    surface: "panel",
    event: "onFailed",
    refused: true,
    notices: [HOLD_WORDS.micRefused],
    routed: 1,
  },
  { surface: "panel", event: "onReplaced", notices: [], routed: 0 },
  { surface: "notch", event: "onReplaced", notices: [], routed: 0 },
] as const)(
  "$surface: stops listening at once on the microphone's $event",
  async ({ surface, event, notices, routed, ...grant }) => {
    let isMicRefused = false;
    const { keys, press, say, seen, device, clock, uploads, isAtRest } = setUp(surface, {
      isMicRefused: () => isMicRefused,
    });
    await press();
    say(...PHRASE);
    // The permission goes away after the hold has opened, so the cause must be looked up when the
    // microphone fails.
    isMicRefused = "refused" in grant;
    device.open?.[event]?.();
    expect(seen.band).not.toBe("listening");
    uploads[0]?.answer("share it");
    // The hold has already ended by itself. The late key-up must not settle it or report it again.
    keys.release(3000);
    await clock.advance(0);
    expect([seen.notices, seen.routed.length, isAtRest()]).toEqual([notices, routed, true]);
    expect(seen.abandoned).toBe(1 - routed);
  },
);

test.each([true, false])(
  "hands the native capture back after a start that works: %s",
  async (works) => {
    const { keys, press, seen, device } = setUp();
    device.works = works;
    await press();
    keys.release(100);
    // The exact count does not matter, but a failed start must give the capture back as well.
    expect(seen.nativeFreed).toBeGreaterThan(0);
  },
);

test("a second hold silences the first, which is still settling", async () => {
  const { keys, press, say, seen, uploads, clock } = setUp();
  await press();
  say(...PHRASE);
  keys.release(1300);
  await press();
  say(...PHRASE);
  // The answer comes after the second press, so the first release is stale and must leave the band
  // on "listening".
  uploads[0]?.answer("first");
  await clock.advance(0);
  expect(seen).toMatchObject({ band: "listening", notices: [], routed: [] });
  // A cancel this late still settles the hold, and its words are routed below.
  keys.cancel();
  uploads[1]?.answer("second");
  await clock.advance(0);
  expect(seen.routed).toMatchObject([{ question: { id: "turn-2", words: "second" } }]);
});

test('a tap after "stop" neither loses the word nor lets the run go on meanwhile', async () => {
  const { keys, press, say, seen, uploads, clock } = setUp("notch", { isRunLive: () => true });
  await press();
  say(...PHRASE);
  keys.release(1300);
  await press();
  say(steady(40, 60));
  keys.release(60);
  await clock.advance(0);
  // The tap ended without words while the first hold was still unheard. Releasing the run now
  // would let it go on before "stop" arrives.
  expect(seen.runReleased).toBe(0);
  uploads[0]?.answer("stop");
  await clock.advance(0);
  expect(seen).toMatchObject({ late: ["stop"], routed: [], notices: [] });
});

test("reports a failure of the routing, keeps the words and frees the band", async () => {
  const { keys, press, say, seen, uploads, clock, routeTurn } = setUp();
  vi.spyOn(console, "error").mockReturnValue();
  // A plain error is neither an abort, which would give no notice, nor a gateway error, which
  // would show a card, so the fallback is told.
  routeTurn.mockRejectedValue(new Error("provider not ready"));
  await press();
  say(...PHRASE);
  keys.release(1300);
  uploads[0]?.answer("share it");
  await clock.advance(0);
  const notices = [HOLD_WORDS.unanswered];
  expect(seen).toMatchObject({ band: "idle", notices, givenBack: ["share it"] });
});

test("a short press is another shortcut, and changes nothing", async () => {
  const { keys, say, seen, turn, clock, uploads, isAtRest } = setUp();
  keys.hold();
  say(steady(2000, 200));
  // One millisecond short of a hold: the voice fed above is never uploaded, and no turn begins.
  await clock.advance(TALK_TAP_MAX_MS - 1);
  keys.release(TALK_TAP_MAX_MS - 1);
  await clock.advance(1000);
  expect([seen.band, seen.notices, turn.talkTurnGen, uploads]).toEqual(["idle", [], 0, []]);
  expect([seen.boxOpened, isAtRest()]).toEqual([false, true]);
});

test("a word that is said as the keys go down is heard", async () => {
  const { keys, say, clock, uploads } = setUp();
  keys.hold();
  // Its level of 3000 tells this sound from the 2000 of `PHRASE`. It is fed before the press
  // counts as a hold, so the microphone must already be open when the keys go down.
  const first = steady(3000, 240);
  say(first);
  await clock.advance(TALK_TAP_MAX_MS);
  say(...PHRASE);
  keys.release(1500);
  expect(uploads[0]?.pcm.includes(first)).toBe(true);
});

test.each([
  { name: "a tap opens the typing box", ms: 180, boxOpened: true },
  { name: "a late line of a longer press does nothing", ms: 260, boxOpened: false },
  { name: "a cancel does nothing", ms: null, boxOpened: false },
])("on the panel, $name", async ({ ms, boxOpened }) => {
  const { keys, seen, device, clock } = setUp("panel");
  keys.hold();
  // The clock stands at 200 ms in each case, and the duration given to `release` decides: 180 is a
  // tap, 260 is too long for one. No microphone has been started by then.
  await clock.advance(200);
  if (ms === null) keys.cancel();
  else keys.release(ms);
  await clock.advance(1000);
  expect([seen.boxOpened, device.starts]).toEqual([boxOpened, 0]);
});

test.each(["chord", "speak"] as const)(
  "%s: two minutes without a pause are heard, and the user is told that the rest was not",
  async (source) => {
    const { press, say, hold, uploads, clock, seen } = setUp();
    if (source === "chord") await press();
    else hold.notchSpeakTapped();
    for (let heldS = 0; heldS < 120; heldS += 1) {
      say(steady(2000, 1000));
      await clock.advance(1000);
    }
    expect(hold.isHolding()).toBe(true);
    say(steady(2000, 1000));
    // The 121st second reaches the cap, which closes the hold although no key comes up and the
    // voice never pauses.
    await clock.advance(1000);
    for (const words of ["what does", "this say"]) {
      uploads.at(-1)?.answer(words);
      await clock.advance(0);
    }
    expect([seen.notices, seen.routed[0]?.question.words]).toEqual([
      [HOLD_WORDS.truncated],
      "what does this say",
    ]);
  },
);

test("a held chord closes after a quiet spell, but not in mid-phrase", async () => {
  const { press, say, hold, clock } = setUp();
  await press();
  say(steady(2000, 600));
  // A phrase that has started holds off the quiet limit, however long it lasts. The wait begins
  // when the 700 ms of quiet below end it.
  await clock.advance(60_000);
  say(steady(40, 700));
  await clock.advance(14_999);
  expect(hold.isHolding()).toBe(true);
  await clock.advance(1);
  expect(hold.isHolding()).toBe(false);
});

test("the Speak button ends after the last phrase, and starts anew however its hold ended", async () => {
  const { say, hold, clock } = setUp();
  hold.notchSpeakTapped();
  say(...PHRASE, steady(2000, 600));
  // The first phrase started a wait of 800 ms, and the voice after it cancelled that, so 5000 ms
  // pass without a close.
  await clock.advance(5000);
  expect(hold.isHolding()).toBe(true);
  say(steady(40, 700));
  await clock.advance(800);
  const states = [hold.isHolding()];
  for (const _ of ["start", "end"]) {
    hold.notchSpeakTapped();
    states.push(hold.isHolding());
    await clock.advance(500);
  }
  expect(states).toEqual([false, true, false]);
});

test.each([
  { name: "before the question", before: [], quietMs: 15_000 },
  { name: "after it", before: PHRASE, quietMs: 800 },
])("a click of the mouse $name doesn't keep the Speak button listening", async (given) => {
  const { say, hold, clock } = setUp();
  hold.notchSpeakTapped();
  // The 40 ms of noise start a phrase that is then dropped. The wait begins anew with the limit
  // that held before: 15,000 ms if no phrase has ended yet, 800 ms after one.
  say(...given.before, steady(40, 200), steady(2000, 40), steady(40, 700));
  await clock.advance(given.quietMs - 1);
  expect(hold.isHolding()).toBe(true);
  await clock.advance(1);
  expect(hold.isHolding()).toBe(false);
});

// The tap and the click at 300 ms count as the rest of the double-click and leave the hold open.
// The click at 500 ms stands on its own and ends it.
test("a double-click on the Speak button starts listening, whatever its second half lands on", async () => {
  const { hold, clock, seen } = setUp();
  hold.notchSpeakTapped();
  expect(seen.band).toBe("listening"); // before the microphone has delivered anything
  await clock.advance(300);
  hold.notchSpeakTapped();
  hold.clicked();
  expect(hold.isHolding()).toBe(true);
  await clock.advance(200);
  hold.clicked();
  expect(hold.isHolding()).toBe(false);
});
