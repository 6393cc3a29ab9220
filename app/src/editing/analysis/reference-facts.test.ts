/*
 * Makes short films with ffmpeg whose cuts and colours are known, and compares them with the facts
 * that readReference gives. Apart from the hard cuts, the films hold what could be mistaken for
 * something else: black bars for dark colours, and a gradual change of light for cuts. A file that
 * was never written covers the refusal.
 */
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { readReference } from "./reference-facts.ts";

const folder = testFolder();
const source = { width: 320, height: 240, duration_s: 1.2, fps: "10" };

test("a video to match gives its cuts and colours as numbers, and not its path", async () => {
  const file = folder("film.mp4");
  // Three shots of 0.4 s make the 1.2 s and the two cuts expected below.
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
  // A failed read or a missing colour falls back to 0 and 0, so that the next check fails instead
  // of this line throwing.
  const [, a = 0, b = 0] = (read.ok && read.facts.colour?.mean) || [];
  expect(Math.min(a, b), "a warm film").toBeGreaterThan(8);
  expect(JSON.stringify(read)).not.toContain("film");
});

test("a file that is no video gives a reason", async () => {
  const read = await readReference(folder("none.mp4"), { platform: mediaFramework }, { source });
  expect(read).toEqual({ ok: false, why: "its pictures could not be decoded" });
});

// The picture is 320 × 160. The first pad adds 40 rows above and below, the second 160 columns on
// either side, so the bars fill a third and a half of the frame.
test.each([
  { name: "above and below", bars: "pad=iw:iw*3/4:0:(oh-ih)/2:black" },
  { name: "on both sides", bars: "pad=iw*2:ih:(ow-iw)/2:0:black" },
])("black bars $name are no part of a film's colours", async ({ bars }) => {
  const coloursOf = async (file: string, filter: string) => {
    // Each channel is lifted to at least 80, so that only the bars are black.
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

/**
 * The gradients hardly turn, so that nothing but the change from dark to light stands out.
 */
const SHOT = "s=320x180:r=25:n=2:speed=0.0001:seed=1";
const dark = (seconds: number) =>
  `-f lavfi -i gradients=${SHOT}:d=${seconds}:c0=0x102030:c1=0x405060`;
const light = (seconds: number) =>
  `-f lavfi -i gradients=${SHOT}:d=${seconds}:c0=0xE0D0C0:c1=0xFFF0E0`;

// The dissolve spreads the change over the second from 4 to 5. In the other film a bright picture,
// 16 pixels wide at first, grows from second 3 on and fills the frame at 4.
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
  // One cut is allowed, since the film does change its look once.
  expect(read.ok && read.facts.shots?.cuts).toBeLessThanOrEqual(1);
});
