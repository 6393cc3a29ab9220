import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { readReference } from "./reference-facts.ts";

const folder = testFolder();

test.each([
  { name: "above and below", bars: "pad=iw:iw*3/4:0:(oh-ih)/2:black" },
  { name: "on both sides", bars: "pad=iw*2:ih:(ow-iw)/2:0:black" },
])("black bars $name are no part of a film's colours", async ({ bars }) => {
  const coloursOf = async (file: string, filter: string) => {
    const picture = "testsrc2=s=320x160:r=5:d=3,lutrgb=r=90+val/2:g=80+val/2:b=80+val/3";
    ffmpeg(`-f lavfi -i ${picture},${filter} -crf 12 -pix_fmt yuv420p FILE`, folder(file));
    const source = { width: 320, height: 160, duration_s: 3, fps: "5/1" };
    const read = await readReference(folder(file), { platform: mediaFramework }, { source });
    return (read.ok && read.facts.colour) || null;
  };
  const [plain, barred] = [await coloursOf("a.mp4", "null"), await coloursOf("b.mp4", bars)];
  expect(barred?.mean[0]).toBeCloseTo(plain?.mean[0] ?? 0, -0.5);
  expect(barred?.sd[0]).toBeCloseTo(plain?.sd[0] ?? 0, -0.5);
});
