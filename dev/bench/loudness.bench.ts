/**
 * NAME     loudness.bench: measuring how loud ten minutes of a finished movie are
 * PURPOSE  It runs in the main process while the user goes on working.
 * SCOPE    npm run bench -- loudness
 */
import { spawnSync } from "node:child_process";
import { setImmediate as pause } from "node:timers/promises";
import { describe } from "vitest";
import { measureWindows } from "#main/editing/render-loudness.ts";
import { splitWindows } from "#main/editing/render-qc.ts";
import { cpuMs, measured } from "./measured.ts";

const RATE = 48_000;
/** Its loudest moment comes late, which is the slow case for the true peak. */
const movie = Int16Array.from({ length: 600 * RATE * 2 }, (_, at) => {
  const loud = 4000 + (at / (600 * RATE * 2)) * 20_000;
  return loud * Math.sin(at / 37) * Math.sin(at / 90_001);
});
const windows = splitWindows(movie, "render-r1");

describe("ten minutes of stereo, within 2 ×", () => {
  measured("peer: ffmpeg's ebur128", async () => {
    const read = `-benchmark -f s16le -ar ${RATE} -ac 2 -i pipe:0`;
    const options = `${read} -af ebur128=peak=true -f null -`.split(" ");
    const input = Buffer.from(movie.buffer);
    const { stderr } = spawnSync("ffmpeg", options, { input, encoding: "utf8" });
    return Number(/bench: utime=([\d.]+)s/.exec(stderr)?.[1]) * 1000;
  });
  measured("loudness and true peak", async () => {
    const since = cpuMs();
    await measureWindows(windows, pause);
    return cpuMs() - since;
  });
});

describe("the app's longest stall meanwhile", () => {
  measured("between two pauses, under 50 ms", async () => {
    let longest = 0;
    let since = cpuMs();
    await measureWindows(windows, async () => {
      longest = Math.max(longest, cpuMs() - since);
      await pause();
      since = cpuMs();
    });
    return longest;
  });
});
