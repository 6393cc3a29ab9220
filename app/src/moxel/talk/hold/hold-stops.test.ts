/*
 * Lets holds run into their limits without a key-up. Sound and time are moved separately: the
 * sound decides when a phrase starts, ends or is dropped, and the clock how long the wait after it
 * lasts.
 */
import { expect, test } from "vitest";
import { steady } from "#dev/test-kit/sound.ts";
import { createTalkHoldRig, PHRASE } from "#dev/test-kit/talk-hold.ts";
import { HOLD_WORDS } from "./hold-words.ts";

test.each(["chord", "speak"] as const)(
  "%s: two minutes without a pause are heard, and the user is told that the rest was not",
  async (source) => {
    const { press, say, hold, uploads, clock, seen } = createTalkHoldRig();
    if (source === "chord") await press();
    else hold.notchSpeakTapped();
    for (let heldS = 0; heldS < 120; heldS += 1) {
      say(steady(2000, 1000));
      await clock.advance(1000);
    }
    expect(hold.isHolding()).toBe(true);
    say(steady(2000, 1000));
    await clock.advance(1000);
    // The second upload is made only after the first is answered, so each round takes the newest.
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
  const { press, say, hold, clock } = createTalkHoldRig();
  await press();
  say(steady(2000, 600));
  // The voice has started a phrase, which cancels the wait, so a minute changes nothing. The 700
  // ms of quiet below end the phrase and start the 15,000 ms.
  await clock.advance(60_000);
  say(steady(40, 700));
  await clock.advance(14_999);
  expect(hold.isHolding()).toBe(true);
  await clock.advance(1);
  expect(hold.isHolding()).toBe(false);
});

test("the Speak button ends after the last phrase, and starts anew however its hold ended", async () => {
  const { say, hold, clock } = createTalkHoldRig();
  hold.notchSpeakTapped();
  say(...PHRASE, steady(2000, 600));
  await clock.advance(5000);
  expect(hold.isHolding()).toBe(true);
  say(steady(40, 700));
  await clock.advance(800);
  const states = [hold.isHolding()];
  for (const _ of ["start", "end"]) {
    hold.notchSpeakTapped();
    states.push(hold.isHolding());
    // Keeps the taps apart, as a second tap too soon after the first would not end the hold.
    await clock.advance(500);
  }
  expect(states).toEqual([false, true, false]);
});

test.each([
  { name: "before the question", before: [], quietMs: 15_000 },
  { name: "after it", before: PHRASE, quietMs: 800 },
])("a click of the mouse $name doesn't keep the Speak button listening", async (given) => {
  const { say, hold, clock } = createTalkHoldRig();
  hold.notchSpeakTapped();
  // 40 ms of noise is too short for a phrase. It is dropped, and the wait starts again at its
  // former length.
  say(...given.before, steady(40, 200), steady(2000, 40), steady(40, 700));
  await clock.advance(given.quietMs - 1);
  expect(hold.isHolding()).toBe(true);
  await clock.advance(1);
  expect(hold.isHolding()).toBe(false);
});
