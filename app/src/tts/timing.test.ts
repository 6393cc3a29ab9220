/*
 * Checks the timing store through its summaries, and the listener through the lines it logs.
 * Samples are recorded directly in the first test and arrive as "timing" events in the second.
 */
import { EventEmitter } from "node:events";
import { expect, test } from "vitest";
import { attachSonicTiming, createTtsTiming, percentile } from "./timing.ts";

test("a lane keeps its newest samples, and summarises them by nearest rank", () => {
  const timing = createTtsTiming();
  // 101 samples go into a lane that holds 100, so 0 drops out and 1 to 100 remain; the 50th is
  // then exactly 50.
  for (let ms = 0; ms <= 100; ms++) timing.record({ firstAudioMs: ms });
  expect(timing.count).toBe(101);
  expect(timing.stats()).toEqual({
    other: {
      n: 100,
      firstAudio: { p50: 50, p95: 95, max: 100 },
      connect: { p50: null, p95: null, max: null },
    },
  });
  // Null and Infinity are skipped, leaving 3 and 5; half of two is rank 1, which is 3.
  expect(percentile([null, 5, Infinity, 3], 50)).toBe(3);
});

test("a source's first audio is logged in the right lane, until it is detached", () => {
  const source = new EventEmitter();
  const lines: string[] = [];
  const detach = attachSonicTiming(source, {
    timing: createTtsTiming(),
    log: (line) => lines.push(line),
    statsEvery: 3,
  });
  source.emit("timing", { kind: "first-audio", ms: 410.6, speculative: true });
  source.emit("timing", { phase: "first-audio", lane: "talk", firstAudioMs: 90, chars: 4 });
  // A "done" event is not recorded, so the "odd" one is the third sample and triggers the
  // statistics. Its unknown lane falls back to "line".
  source.emit("timing", { phase: "done", lane: "talk" });
  source.emit("timing", { phase: "first-audio", lane: "odd", connectMs: 30, warm: true });
  detach();
  source.emit("timing", { phase: "first-audio" });
  expect(lines).toEqual([
    "reply first-audio 411ms since commit lane=line-reply speculative=true",
    "sonic first-audio 90ms connect - lane=talk warm=false chars=4",
    "sonic first-audio - connect 30ms lane=line warm=true",
    expect.stringMatching(/^sonic stats \{"line-reply":\{"n":1,/),
  ]);
});
