/*
 * Feeds hand-made events to `attachEngineEvents` and checks what is spoken, captioned or painted,
 * and when "thinking" goes away. A plain emitter takes the engine's place, and `setup` joins it to
 * a voice that records lines instead of sounding them. The tests steer `turn`, the `generations`
 * counters and one `playback` promise, on which an answer's second part waits. Speech runs through
 * promises, so a test that depends on a later step awaits `settled()` first.
 */
import { EventEmitter } from "node:events";
import { setImmediate as settled } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createTestBargeIn } from "#dev/test-kit/question.ts";
import type { SpeakResult } from "#bridge/types/speech.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
import { deferred } from "#main/shared/async.ts";
import {
  attachEngineEvents,
  type EngineEventDeps,
  NARRATION_START_MS,
  sceneOffBoard,
} from "./engine-events.ts";
import type { TalkModeEvents } from "./talk-mode/types.ts";
import { createTurnState } from "./turn-state.ts";

const FIRST = { text: "One two three.", lang: null };
const WHOLE = { text: "One two three. Four.", lang: null };
/**
 * `ahead` has been said already and `rest` is what is left, so together they make up WHOLE. A row
 * below sets `rest` to null for an answer that did not open with FIRST.
 */
const REST = { ...WHOLE, ahead: FIRST.text, rest: "Four." };

function setup({ spoken = true, silent = false, results = [] as SpeakResult[] } = {}) {
  const engine = new EventEmitter<TalkModeEvents>();
  const turn = { ...createTurnState(), talkTurnSpoken: spoken };
  // No play has number -1, so nothing counts as stopped or unheard until a test says so. The first
  // play becomes 1 and the second 2.
  const generations = { gen: 0, stoppedGen: -1, unheardGen: -1 };
  const playback = deferred<void>();
  const said: string[] = [];
  const captions: boolean[] = [];
  const shown: string[] = [];
  const send = vi.fn();
  const showScene = vi.fn<EngineEventDeps["showScene"]>();
  const releaseThinkingHold = vi.fn();
  const clock = createTestClock();
  const questions = createQuestions(clock);
  const ask = () => questions.begin(questions.open({ by: "keys" }));
  ask();
  const noop = () => {};
  attachEngineEvents(engine, {
    clock,
    turn,
    questions,
    send,
    showScene,
    turnLog: { time: noop },
    residentFeed: { turn: () => true },
    boardSceneFor: sceneOffBoard,
    caption(text, isSpoken) {
      captions.push(isSpoken);
      if (!isSpoken) shown.push(text);
    },
    releaseThinkingHold,
    endTalkTurnStage: noop,
    voice: {
      async play(text) {
        // Counted before the result is known, so a play that fails uses up a number too. Results
        // are taken in order, and a play beyond the list succeeds.
        generations.gen += 1;
        said.push(text);
        return results.shift() ?? { ok: true };
      },
      generations: () => generations,
      awaitPlaybackEnd: () => playback.promise,
      isNarrating: () => false,
      readOutputSilent: async () => silent,
      prefetch: () => null,
      discardPrefetch: noop,
    },
  });
  const fail = () => {
    throw new Error("gone");
  };
  // The steps before the voice's stop fail, which must not keep the turn from being superseded.
  questions.onBegin(
    createTestBargeIn({
      turn,
      noteHoldOverWork: fail,
      resetScene: fail,
      // Ending the voice also ends the wait for playback, so an answer held at its first sentence
      // wakes and must notice that its turn is over.
      stopTts: () => playback.resolve(),
    }),
  );
  return {
    engine,
    turn,
    generations,
    playback,
    said,
    captions,
    shown,
    send,
    showScene,
    bargeIn: ask,
    stop: () => questions.stop(),
    releaseThinkingHold,
    clock,
  };
}
type Kit = ReturnType<typeof setup>;
const FAILED: SpeakResult = { ok: false, reason: "speak-failed" };

// `given` goes to `setup`, and `meanwhile` runs before the first sentence's playback ends. In
// `captions`, true stands for words that were spoken and false for words that are shown because
// they were not: [true, false] is an answer whose beginning was said and whose remainder had to be
// shown.
test.each([
  { name: "is heard in two parts", said: [FIRST.text, "Four."], captions: [true] },
  {
    name: "goes whole when the output is muted",
    given: { silent: true },
    said: [WHOLE.text],
    captions: [true],
  },
  {
    name: "goes whole on an unspoken turn",
    given: { spoken: false },
    said: [WHOLE.text],
    captions: [false],
  },
  {
    name: "goes whole when its first sentence failed",
    given: { results: [FAILED] },
    said: [FIRST.text, WHOLE.text],
    captions: [true],
  },
  {
    name: "is captioned when its rest failed",
    given: { results: [{ ok: true }, FAILED] },
    said: [FIRST.text, "Four."],
    captions: [true, false],
  },
  {
    name: "is captioned when the page could not play its rest",
    // The rest has not been played yet. It will take number 2, so this marks it as unheard in
    // advance.
    meanwhile: ({ generations }: Kit) => (generations.unheardGen = 2),
    said: [FIRST.text, "Four."],
    captions: [true, false],
  },
  {
    name: "is not said twice when it opens differently",
    rest: null,
    said: [FIRST.text],
    captions: [true, false],
  },
  {
    name: "ends at a Stop",
    // Number 1 is the sentence now playing. Its stop holds back the rest, and the caption that
    // would show it.
    meanwhile: ({ generations }: Kit) => (generations.stoppedGen = 1),
    said: [FIRST.text],
    captions: [true],
  },
  {
    name: "ends without a caption at a new turn",
    meanwhile: ({ bargeIn }: Kit) => bargeIn(),
    said: [FIRST.text],
    captions: [],
  },
  {
    name: "ends without a caption when its turn is cancelled",
    meanwhile: ({ stop }: Kit) => stop(),
    said: [FIRST.text],
    captions: [],
  },
])("an answer $name", async ({ given, rest = REST.rest, meanwhile, said, captions }) => {
  const kit = setup(given);
  kit.engine.emit("tts:first", FIRST);
  kit.engine.emit("tts:rest", { ...REST, rest });
  await settled();
  // The rest must not talk over the first sentence. `toContain` compares whole items, so a row
  // that says WHOLE in one piece passes too.
  expect(kit.said).not.toContain("Four.");
  meanwhile?.(kit);
  kit.playback.resolve();
  await settled();
  expect([kit.said, kit.captions]).toEqual([said, captions]);
});

// -1 matches no play, so the unsaid end is shown. 1 is the answer's own play, and a user who
// stopped it is shown nothing more.
test.each([
  { stoppedGen: -1, shown: ["Last."] },
  { stoppedGen: 1, shown: [] },
])("the end of an answer that is too long to say is shown: $shown", async (expected) => {
  const { engine, generations, playback, shown } = setup();
  // The repeated sentence has 21 characters with its space, so the answer has 57 × 21 + 5 = 1202,
  // and just "Last." is left unsaid.
  engine.emit("tts:speak", { text: `${"Four words are here. ".repeat(57)}Last.`, lang: null });
  await settled();
  generations.stoppedGen = expected.stoppedGen;
  playback.resolve();
  await settled();
  expect(shown).toEqual(expected.shown);
});

test("an answer that is only shown has none of its Markdown marks", () => {
  const { engine, shown } = setup({ spoken: false });
  engine.emit("tts:speak", { text: "It was **June**:\n- 41 visitors", lang: null });
  expect(shown).toEqual(["It was June: 41 visitors"]);
});

// `atOnce` counts the releases before any time passes. The first row has a narrated scene on a
// spoken turn, so its release waits for the timer. The second sends no scene and the third is
// unspoken, so both release immediately, and the last check proves that no timer adds another.
test.each([
  { name: "stays until the lines of a drawing are said", text: "Look.", spoken: true, atOnce: 0 },
  { name: "goes when nothing will be said", text: "", spoken: true, atOnce: 1 },
  { name: "goes when the lines are only shown", text: "Look.", spoken: false, atOnce: 1 },
])("thinking $name", async ({ text, spoken, atOnce }) => {
  const { engine, clock, releaseThinkingHold } = setup({ spoken });
  if (text) engine.emit("overlay:show", { beats: [{ kind: "narrate", text }], append: false });
  engine.emit("answer:done", { lint: { ok: true, violations: [] }, said: "", spoken: "none" });
  expect(releaseThinkingHold).toHaveBeenCalledTimes(atOnce);
  await clock.advance(NARRATION_START_MS);
  expect(releaseThinkingHold).toHaveBeenCalledOnce();
});

test("thinking goes at once when the user stops a drawing before its first line", () => {
  const { engine, stop, releaseThinkingHold } = setup();
  engine.emit("overlay:show", { beats: [{ kind: "narrate", text: "Look." }], append: false });
  engine.emit("answer:done", { lint: { ok: true, violations: [] }, said: "", spoken: "none" });
  expect(releaseThinkingHold).not.toHaveBeenCalled();
  stop();
  expect(releaseThinkingHold).toHaveBeenCalledOnce();
});

test("only a plan's first line is said; the lesson and its closing prose queue behind it", async () => {
  const { engine, showScene, said, send, bargeIn } = setup();
  // "1." has no words to say and must not use up the turn's one overview. The next line does, and
  // sets `ackLive`, which is why the show below comes out with `append: true` although it asks for
  // false.
  for (const text of ["1.", "The overview.", "2. A step"])
    engine.emit("plan-line", { text, kind: "teach", lang: "de" });
  engine.emit("overlay:show", {
    beats: [{ kind: "narrate", text: "Look." }],
    append: false,
    streamed: true,
  });
  engine.emit("tts:speak", WHOLE);
  expect(showScene.mock.calls.map(([scene]) => scene)).toMatchObject([
    { beats: [{ text: "The overview.", lang: "de" }], append: false, holdForTurn: true },
    { beats: [{ text: "Look." }], append: true, holdForTurn: true },
    { beats: [{ text: FIRST.text }, { text: "Four." }], append: true },
  ]);
  expect([said, send.mock.calls]).toEqual([[], []]);

  // The new turn has no narrated scene, so the same answer goes to the voice instead of behind a
  // drawing.
  bargeIn();
  engine.emit("tts:speak", WHOLE);
  expect(said).toEqual([WHOLE.text]);
});

test("what an answer says before its drawing is said first, and not again after it", () => {
  const { engine, showScene } = setup();
  const look = { kind: "narrate", text: "Look." } as const;
  const title = { kind: "step", text: "One" } as const;
  engine.emit("overlay:show", { beats: [look], streamed: true, opening: FIRST });
  // The opening goes in after the title and adds one line to the painted ones, so `paintedCount`
  // grows from 1 to 2.
  engine.emit("overlay:show", { beats: [title, look], paintedCount: 1, opening: FIRST });
  engine.emit("tts:speak", WHOLE);
  expect(showScene.mock.calls.map(([scene]) => scene)).toMatchObject([
    { beats: [{ text: FIRST.text }, look], append: false, holdForTurn: true },
    { beats: [title, { text: FIRST.text }, look], paintedCount: 2 },
    { beats: [{ text: "Four." }], append: true },
  ]);
});

test("closing prose behind a lesson names its code instead of reading it, and loses no long sentence", () => {
  const { engine, showScene } = setup();
  engine.emit("plan-line", { text: "The overview.", kind: "teach", lang: null });
  // One sentence of 7 × 60 = 420 characters with no full stop, so it has to be cut by length, into
  // 400 and 20.
  const long = "三角形の面積、".repeat(60);
  engine.emit("tts:speak", { text: `Run:\n\`\`\`sh\ncd .. && ls\n\`\`\`\n${long}`, lang: null });
  const lines = showScene.mock.lastCall?.[0].beats.map((beat) => Reflect.get(beat, "text"));
  expect(lines).toEqual(["Run: code block omitted.", long.slice(0, 400), long.slice(400)]);
});

test("without a board, copy beats are dropped and no longer count as painted", () => {
  const copy = {
    kind: "copy",
    coords: [
      [0, 0],
      [9, 9],
    ],
  } as const;
  const title = { kind: "step", text: "" } as const;
  const line = { kind: "narrate", text: "Look." } as const;
  expect(sceneOffBoard({ beats: [copy], streamed: true })).toBeNull();
  // Titles are not counted: the two painted beats are the first line and the copy, so 1 is left
  // without the copy.
  expect(sceneOffBoard({ beats: [title, line, copy, line], paintedCount: 2 })).toEqual({
    beats: [title, line, line],
    paintedCount: 1,
  });
});
