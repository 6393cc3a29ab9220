import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { readReference } from "./reference-facts.ts";

const folder = testFolder();
const SHOT = "s=320x180:r=25:n=2:speed=0.0001:seed=1";
const dark = (seconds: number) =>
  `-f lavfi -i gradients=${SHOT}:d=${seconds}:c0=0x102030:c1=0x405060`;
const light = (seconds: number) =>
  `-f lavfi -i gradients=${SHOT}:d=${seconds}:c0=0xE0D0C0:c1=0xFFF0E0`;

test.each([
  {
    name: "a dissolve",
    film: `${dark(5)} ${light(5)} -filter_complex xfade=duration=1:offset=4`,
    seconds: 9,
  },
  {
    name: "something bright that comes near the camera",
    film: `${dark(8)} ${light(8)} -filter_complex [1]scale=w='trunc(max(16,320*clip(t-3,0,1))/2)*2':h=-2:eval=frame[b];[0][b]overlay=(W-w)/2:(H-h)/2`,
    seconds: 8,
  },
])("$name is not several cuts", async ({ film, seconds }) => {
  const file = folder("film.mp4");
  ffmpeg(`${film} -t ${seconds} -pix_fmt yuv420p FILE`, file);
  const source = { width: 320, height: 180, duration_s: seconds, fps: "25/1" };
  const read = await readReference(file, { platform: mediaFramework }, { source });
  expect(read.ok && read.facts.shots?.cuts).toBeLessThanOrEqual(1);
});
