/*
 * Runs talk holds on a test rig and checks what the user and the routing get once the keys are up.
 * A test presses, feeds sound and releases, then answers or fails the uploads itself, so it
 * decides when the words become known. Whether an answer comes before or after the next press
 * decides if its hold is still the current turn. `clock.advance(0)` lets the waiting code run on
 * before `seen` is compared.
 */
import { EventEmitter } from "node:events";
import { describe, expect, test, vi } from "vitest";
import { steady } from "#dev/test-kit/sound.ts";
import { createTalkHoldRig, PHRASE } from "#dev/test-kit/talk-hold.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import type { SttEvents } from "#main/speech/stt-session.ts";
import { openTalkStt } from "#main/speech/talk-stt/index.ts";
import { HOLD_WORDS } from "./hold-words.ts";

test("is transcribing from the end of the hold until its words are known, and not while they are answered", async () => {
  const { keys, press, say, uploads, clock, isTranscribing, routeTurn } = createTalkHoldRig();
  // A routing that never finishes keeps `settle` waiting in `route`, where the hold no longer
  // counts as unheard. The last `false` depends on that.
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

// The second press begins a newer turn, so when "first" arrives its `settle` is stale. It offers
// the words to `hearLateStop` and returns before any transcript, notice or routing.
test("a second hold silences the first, which is still settling", async () => {
  const { keys, press, say, seen, uploads, clock } = createTalkHoldRig();
  await press();
  say(...PHRASE);
  keys.release(1300);
  await press();
  say(...PHRASE);
  uploads[0]?.answer("first");
  await clock.advance(0);
  expect(seen).toMatchObject({ band: "listening", notices: [], routed: [] });
  keys.cancel();
  uploads[1]?.answer("second");
  await clock.advance(0);
  expect(seen.routed).toMatchObject([{ question: { id: "turn-2", words: "second" } }]);
});

test('a tap after "stop" neither loses the word nor lets the run go on meanwhile', async () => {
  const { keys, press, say, seen, uploads, clock } = createTalkHoldRig("notch", {
    isRunLive: () => true,
  });
  await press();
  say(...PHRASE);
  keys.release(1300);
  await press();
  say(steady(40, 60));
  keys.release(60);
  await clock.advance(0);
  // The tap has no words and reaches `endWithoutWords` while the first hold still counts as
  // unheard, so the run is not released. Otherwise it would go on before "stop" is known.
  expect(seen.runReleased).toBe(0);
  uploads[0]?.answer("stop");
  await clock.advance(0);
  expect(seen).toMatchObject({ late: ["stop"], routed: [], notices: [] });
});

test("reports a failure of the routing, keeps the words and frees the band", async () => {
  const { keys, press, say, seen, uploads, clock, routeTurn } = createTalkHoldRig();
  vi.spyOn(console, "error").mockReturnValue();
  routeTurn.mockRejectedValue(new Error("provider not ready"));
  await press();
  say(...PHRASE);
  keys.release(1300);
  uploads[0]?.answer("share it");
  await clock.advance(0);
  const notices = [HOLD_WORDS.unanswered];
  // `giveBack("")`, which drops the kept words, follows only a routing that succeeded, so the list
  // holds "share it" and nothing else.
  expect(seen).toMatchObject({ band: "idle", notices, givenBack: ["share it"] });
});

describe("a bad hearing", () => {
  const BROKEN = new GatewayError(500, "internal");
  // `outcomes` go to the uploads by position: a string is the text, an error a failure. A lost
  // phrase leaves the words of the other one, while a refusal discards even "share it", since
  // there is then no result to take words from.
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
    const { keys, press, say, seen, uploads, clock, talkSupport } = createTalkHoldRig();
    await press();
    say(...sounds);
    keys.release(2600);
    for (const [index, outcome] of outcomes.entries()) {
      if (typeof outcome === "string") uploads[index]?.answer(outcome);
      else uploads[index]?.fail(outcome);
    }
    await clock.advance(20_000);
    expect(seen.notices).toEqual(notices);
    expect(seen.routed.map(({ question }) => question.words)).toEqual(words);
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
  // This engine does not upload, so `troubleWith` goes by the voice in the stream: 900 ms at level
  // 2000 count as speech and give "unheard", while 900 ms at level 40 give no notice.
  const stream = {
    engine: "direct-stream",
    batchAllowed: false,
    createSocket: () => socket,
  } as const;
  const { keys, press, say, seen, clock } = createTalkHoldRig("notch", {
    openHoldStt: (_engine, turnId) => openTalkStt({ ...stream, turnId, lanes: null }),
  });
  await press();
  await clock.advance(0);
  say(steady(level, 900));
  keys.release(900);
  await clock.advance(0);
  expect(seen).toMatchObject({ notices, routed: [], band: "idle" });
});

test("Moxel stops thinking once an order is carried out without an answer", () => {
  const { endHandledTurn, seen } = createTalkHoldRig();
  endHandledTurn("rewrite");
  expect(seen.phases).toEqual(["done"]);
});
