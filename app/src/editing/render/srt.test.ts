import { readFileSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { parseSubtitles } from "#main/jobs/subtitle-file.ts";
import { srtText, timecode, writeSidecar } from "./srt.ts";

const NTSC = { num: 30_000, den: 1001 };
const cue = (start: number, end: number, text: string) => ({ seq: { start, end }, text });

test.each([
  { frame: 48, rate: { num: 24, den: 1 }, time: "00:00:02,000" },
  { frame: 30, rate: NTSC, time: "00:00:01,001" },
  { frame: 360_000 * 25, rate: { num: 25, den: 1 }, time: "100:00:00,000" },
])("frame $frame shows at $time", ({ frame, rate, time }) => {
  expect(timecode(frame, rate)).toBe(time);
});

test("captions are numbered in order, without empty ones", () => {
  const text = srtText(
    [cue(30, 60, "Then\r\n\n  this "), cue(5, 9, " \n"), cue(0, 30, "First")],
    NTSC,
  );
  expect(text).toBe(
    "1\n00:00:00,000 --> 00:00:01,001\nFirst\n\n2\n00:00:01,001 --> 00:00:02,002\nThen\nthis\n",
  );
  expect(parseSubtitles(text)).toMatchObject({ cues: [{ lines: ["First"] }, {}], skipped: 0 });
  expect(srtText([], NTSC)).toBe("");
});

const folder = testFolder();

test("the captions file stands beside the movie, and never replaces another", async () => {
  const spec = (captions: "burned" | "sidecar") => ({
    rate: NTSC,
    output: { file: folder("Trip.mp4"), captions },
    captions: { cues: [cue(0, 30, "Hi")] },
  });
  expect(await writeSidecar(spec("burned"))).toBeNull();
  expect(await writeSidecar(spec("sidecar"))).toBe(folder("Trip.srt"));
  expect(readFileSync(folder("Trip.srt"), "utf8")).toContain("Hi");
  writeFileSync(folder("Trip.srt"), "the user's own");
  expect(await writeSidecar(spec("sidecar"))).toBeNull();
  expect(readFileSync(folder("Trip.srt"), "utf8")).toBe("the user's own");
});
