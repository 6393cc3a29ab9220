import { readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { ffprobe } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { TONE_NAME, toneWav, writeTone } from "./bleep-tone.ts";

const folder = testFolder();

test("the tone is a second of 1000 Hz that rises and falls", async () => {
  const wav = toneWav();
  const sample = (at: number) => wav.readInt16LE(44 + at * 2);
  expect([0, 12, 36, 252, 47_999].map(sample)).toEqual([0, 821, -2463, 16_422, 0]);
  expect(() => toneWav({ hz: 30_000 })).toThrow("under half the sample rate");
  expect(() => toneWav({ seconds: 0.1 })).toThrow("0.2 to 30 seconds");
});

test("the tone is written once, and a broken one is replaced whole", async () => {
  const tone = await writeTone(folder("edit"));
  expect(tone).toEqual({
    file: folder("edit", TONE_NAME),
    duration_s: 1,
    channels: 1,
    rate: 48_000,
  });
  expect(ffprobe(tone.file).streams[0]).toMatchObject({ sample_rate: "48000", channels: 1 });
  const { ino } = statSync(tone.file);
  await writeTone(folder("edit"));
  expect(statSync(tone.file).ino).toBe(ino);
  writeFileSync(tone.file, "cut");
  await writeTone(folder("edit"));
  expect(readFileSync(tone.file)).toEqual(toneWav());
  expect(readdirSync(folder("edit"))).toEqual([TONE_NAME]);
  await expect(writeTone("edit")).rejects.toThrow("full path");
});
