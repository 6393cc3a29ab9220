import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { readReference } from "./reference-facts.ts";

const folder = testFolder();
const source = { width: 320, height: 240, duration_s: 1.2, fps: "10" };

test("a video to match gives its cuts and colours as numbers, and not its path", async () => {
  const file = folder("film.mp4");
  const shot = (from: string, to: string) =>
    `-f lavfi -i gradients=s=320x240:r=10:d=0.4:n=2:c0=${from}:c1=${to}:speed=0.0001:seed=1`;
  const shots = [
    shot("0x802000", "0xc06040"),
    shot("0xffb090", "0xffe0d0"),
    shot("0x401000", "0x703020"),
  ];
  ffmpeg(`${shots.join(" ")} -filter_complex concat=n=3 -pix_fmt yuv420p`, file);

  const read = await readReference(file, { platform: mediaFramework }, { source });
  expect(read).toMatchObject({
    ok: true,
    facts: { captions: { shown: false }, shots: { seconds: 1.2, cuts: 2 } },
  });
  const [, a = 0, b = 0] = (read.ok && read.facts.colour?.mean) || [];
  expect(Math.min(a, b), "a warm film").toBeGreaterThan(8);
  expect(JSON.stringify(read)).not.toContain("film");
});

test("a file that is no video gives a reason", async () => {
  const read = await readReference(folder("none.mp4"), { platform: mediaFramework }, { source });
  expect(read).toEqual({ ok: false, why: "its pictures could not be decoded" });
});
