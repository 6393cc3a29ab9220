import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { decodePictures, openRecording } from "./media-pictures.ts";

const folder = testFolder();

test("more than a hundred pictures are decoded at once, as the app asks for them", () => {
  const file = folder("minute.mp4");
  ffmpeg("-f lavfi -i testsrc2=s=64x36:r=10:d=24 -pix_fmt yuv420p FILE", file);
  const numbers = Array.from({ length: 240 }, (_, i) => i);
  expect(decodePictures(openRecording(file), numbers, [16, 9], "gray").size).toBe(240);
});
