/*
 * Makes recordings whose words and frames are known and reads both back. The phrases and levels of
 * a script go into a store of known recordings, which then has to name the words from raw sound
 * alone. The last test hands unusable movies to the app's own probe instead.
 */
import { expect, test } from "vitest";
import { createKnownRecordings, levelsOf } from "#dev/gateway/known-recordings.ts";
import { probeRecording } from "#main/jobs/listener/index.ts";
import { ffmpeg } from "./ffmpeg.ts";
import { frameNumbers, makeSilent, makeTalk, makeTruncated, RATE, speak } from "./footage.ts";
import { mediaFramework as platform } from "./media-framework.ts";
import { testFolder } from "../folder.ts";

const folder = testFolder();

test("a talk's frames tell their numbers, and its words are found in any part of it", () => {
  const talk = makeTalk(folder("Talk.mov"), [
    "Welcome to the boat.",
    1.5,
    "Mind the step.",
    0.5,
    "Bye.",
  ]);
  const numbers = frameNumbers(talk.file);
  expect(numbers.length).toBeGreaterThan(talk.duration_s * 25 - 2);
  // Each number must equal its position, so a dropped, repeated or swapped frame fails here.
  expect(numbers).toEqual(numbers.map((_, at) => at));

  const recordings = createKnownRecordings();
  recordings.add(talk);
  const sound = (from: number, to: number) =>
    ffmpeg(`-ss ${from} -to ${to} -i FILE -f s16le -ar 16000 -ac 1 pipe:1`, talk.file);
  const [, second] = talk.phrases;
  const whole = ffmpeg("-i FILE -f s16le -ar 16000 -ac 1 pipe:1", talk.file);
  expect(recordings.find(whole)).toHaveLength(3);
  expect(recordings.find(sound(0, talk.duration_s))?.map(({ text }) => text)).toEqual(
    talk.phrases.map(({ text }) => text),
  );
  // Half a second before the second phrase lies inside the 1.5 s pause, so the first phrase is
  // left out and the second starts 0.5 s into the excerpt.
  const from = (second?.start ?? 0) - 0.5;
  const [heard] = recordings.find(sound(from, talk.duration_s)) ?? [];
  expect(heard).toMatchObject({ text: "Mind the step.", start: expect.closeTo(0.5, 1) });
  const silence = Buffer.alloc(32_000);
  expect(recordings.find(silence)).toBeNull();
});

test("a long talk is heard past its second minute", () => {
  const { sound, phrases } = speak(["Welcome to the boat.", 119, "That was all."]);
  const recordings = createKnownRecordings();
  recordings.add({ phrases, levels: levelsOf(sound) });
  // Two bytes a sample, so this skips 120 s. The cut falls in the pause only while the first
  // phrase lasts over a second.
  const tail = sound.subarray(120 * RATE * 2);
  expect(recordings.find(tail)?.map(({ text }) => text)).toEqual(["That was all."]);
});

test("recordings that can't be edited are refused", async () => {
  const silent = makeSilent(folder("Silent.mov"));
  await expect(probeRecording(silent, { platform })).rejects.toThrow("no sound to edit by");
  const { file } = makeTalk(folder("Whole.mov"), ["Hello."]);
  const broken = makeTruncated(folder("Half.mov"), file);
  await expect(probeRecording(broken, { platform })).rejects.toThrow("could not open it");
});
