import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { Channel } from "#main/speech/engine/types.ts";
import { EchoHold } from "./echo-hold.ts";

const FAR = "we agreed to ship the new release on friday";
const OWN = "that leaves me two days for the notes";

function rig() {
  const clock = createTestClock();
  const delivered: string[] = [];
  const hold = new EchoHold(
    clock,
    ({ channel, text }) => delivered.push(`${channel}: ${text}`),
    () => [],
  );
  /** A turn of 2 s that ended `agoMs` ago. */
  const turn = (channel: Channel, text: string, agoMs = 0) => {
    const ts = clock.now();
    const endedAt = ts - agoMs;
    hold.take({ channel, text, speaker: "", ts, startedAt: endedAt - 2000, endedAt });
  };
  return { clock, delivered, hold, turn };
}

test("drops the microphone's copy of the call, whichever text comes first", async () => {
  const { clock, delivered, hold, turn } = rig();
  hold.noteSpeech("them", true);
  await clock.advance(2000);
  hold.noteSpeech("them", false);
  turn("you", FAR);
  await clock.advance(15_000); // the far side's upload is retried
  expect(delivered).toEqual([]);
  turn("them", FAR, 15_000);
  turn("you", FAR, 15_000);
  turn("you", OWN);
  await clock.advance(2000);
  expect(delivered).toEqual([`them: ${FAR}`, `you: ${OWN}`]);
});

test("drops the copy of a greeting when the next sentence proves that there are loudspeakers", async () => {
  const { clock, delivered, hold, turn } = rig();
  hold.noteSpeech("them", true);
  for (const channel of ["you", "them"] as const) {
    turn(channel, "Hi Ana.", 3000);
    turn(channel, FAR);
  }
  await clock.advance(2000);
  expect(delivered).toEqual(["them: Hi Ana.", `them: ${FAR}`]);
});

test("delivers the user's words soon when the far side was silent", async () => {
  const { clock, delivered, turn } = rig();
  turn("you", OWN);
  await clock.advance(2000);
  expect(delivered).toEqual([`you: ${OWN}`]);
});

test("a far side that never pauses, or brings no text, does not hold the user's words for ever", async () => {
  const { clock, delivered, hold, turn } = rig();
  hold.noteSpeech("them", true);
  turn("you", OWN);
  await clock.advance(100_000);
  expect(delivered).toEqual([`you: ${OWN}`]);

  hold.noteSpeech("them", false);
  turn("you", "and then there is the budget");
  await clock.advance(35_000);
  expect(delivered).toHaveLength(2);
});

test("the end of a recording delivers what is still held", () => {
  const { delivered, hold, turn } = rig();
  hold.noteSpeech("them", true);
  turn("you", OWN);
  hold.flush();
  expect(delivered).toEqual([`you: ${OWN}`]);
});
