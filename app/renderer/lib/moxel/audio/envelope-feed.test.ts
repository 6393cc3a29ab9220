import { beforeEach, expect, test, vi } from "vitest";
import type { TtsEnvelope } from "#bridge/types/speech.ts";
import { ctxToEpoch, pcmTrack } from "./envelope-feed.ts";

const WALL = 1_000_000;
beforeEach(() => {
  vi.spyOn(Date, "now").mockReturnValue(WALL);
  vi.spyOn(performance, "now").mockReturnValue(5_000);
});

test.each([
  { name: "the output timestamp", stamp: { contextTime: 9.9, performanceTime: 4_990 }, ms: 90 },
  { name: "the latency, before any output", stamp: { contextTime: 0, performanceTime: 0 }, ms: 70 },
  { name: "the latency, after a sleep", stamp: { contextTime: 9.9, performanceTime: 900 }, ms: 70 },
])("stamps from $name", ({ stamp, ms }) => {
  const ctx = { currentTime: 9.95, outputLatency: 0.02, getOutputTimestamp: () => stamp };
  expect(ctxToEpoch(ctx, 10)).toBeCloseTo(WALL + ms, 3);
});

function open() {
  const ctx = { currentTime: 0 };
  const line = { isLive: true, sent: [] as string[] };
  const out = (message: TtsEnvelope) => {
    const levels = message.kind === "env" ? ` ×${message.env.length}` : "";
    line.sent.push(`${message.kind} ${(message.at ?? 0) - WALL}${levels}`);
  };
  const track = pcmTrack({ ctx, gen: 3, rate: 2, sampleRate: 1_000, live: () => line.isLive, out });
  const schedule = (ms: number, at: number) => track.scheduled(new Float32Array(ms), at);
  return { ctx, line, track, schedule };
}

test("batches join exactly, whatever the chunking and the jitter of the clocks", () => {
  const { ctx, line, schedule } = open();
  schedule(34, 0.1);
  ctx.currentTime = 0.008;
  schedule(26, 0.117);
  expect(line.sent).toEqual(["start 100", "env 100 ×3", "env 115 ×3"]);
});

test("levels far ahead wait for a batch, but never across a stall", () => {
  const { line, track, schedule } = open();
  schedule(40, 1);
  schedule(40, 1.02);
  expect(line.sent).toEqual(["start 1000"]);
  schedule(40, 2);
  track.flush();
  expect(line.sent).toEqual(["start 1000", "env 1000 ×8", "env 2000 ×4"]);
});

test("a superseded line sends nothing more", () => {
  const { line, track, schedule } = open();
  schedule(40, 1);
  line.isLive = false;
  schedule(400, 1.02);
  track.flush();
  expect(line.sent).toEqual(["start 1000"]);
});
