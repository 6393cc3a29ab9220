/*
 * Drives the bridge with a hand-moved clock and a voice that returns the text itself as its sound,
 * so the log shows which chunks were spoken and in what order. Error and drain events join the
 * same log. Text containing "fails" makes the voice reject.
 */
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { StreamingTtsBridge } from "./streaming-bridge.ts";

function setUp() {
  const clock = createTestClock();
  const log: string[] = [];
  const bridge = new StreamingTtsBridge({
    clock,
    onAudioChunk: (bytes) => log.push(Buffer.from(bytes).toString()),
    async speak(text) {
      if (text.includes("fails")) throw new Error(text);
      return new ReadableStream({
        start: (sound) => (sound.enqueue(Buffer.from(text)), sound.close()),
      });
    },
  });
  bridge.on("error", () => log.push("error")).on("drain", () => log.push("drain"));
  return { clock, log, bridge };
}

// The flush needs 20 trimmed characters: "Short. But more follows it" has 26 and goes at 600 ms,
// while "Too short to flush" has 18 and stays buffered.
test.each([
  { text: "This sentence is complete. And", atOnce: "This sentence is complete.", later: null },
  { text: "Short. But more follows it", atOnce: null, later: "Short. But more follows it" },
  { text: "Too short to flush", atOnce: null, later: null },
  { text: "x".repeat(210), atOnce: "x".repeat(200), later: null },
])("chunks case %#", async ({ text, atOnce, later }) => {
  const { clock, log, bridge } = setUp();
  bridge.push(text);
  await clock.advance(599);
  // Emptying the log here means the next check sees only what the last millisecond added.
  expect(log.splice(0)[0] ?? null).toBe(atOnce);
  await clock.advance(1);
  expect(log[0] ?? null).toBe(later);
});

test.each([
  { how: "end", expected: ["error", "Rest", "drain"] },
  { how: "cancel", expected: ["error"] },
] as const)("after a failed chunk and $how", async ({ how, expected }) => {
  // "Rest" is under the minimum length, so only end() forces it out; cancel() discards it and
  // suppresses the drain event.
  const { clock, log, bridge } = setUp();
  bridge.push("This first sentence fails. Rest");
  bridge[how]();
  await clock.advance(1000);
  expect(log).toEqual(expected);
});
