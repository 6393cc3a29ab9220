/*
 * Films one still picture through a moving crop, so that its speed is known at each frame, and
 * compares this with what motionNeed reads back. It then asks for a moment at the very start of
 * the film, and for needs that must be refused.
 */
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { motionNeed } from "./motion-need.ts";

const folder = testFolder();

test("a picture that begins to move is told from the frame where it does", async () => {
  const file = folder("pan.mov");
  // From its second second on, the picture moves by 20 pixels a frame.
  const pan = "loop=49:1:0,setpts=N/25/TB,crop=640:360:'if(lt(n,25),0,(n-24)*20)':0";
  ffmpeg(
    `-f lavfi -i testsrc2=s=1280x360:r=25:d=0.04 -vf ${pan} -c:v libx264 -crf 12 -pix_fmt yuv420p FILE`,
    file,
  );
  const read = await motionNeed(
    { file, t: 1, fps: "25/1", reach: 4 },
    { platform: mediaFramework },
  );
  if (!read.ok) throw new Error(read.why);
  expect(read).toMatchObject({ centre: 25, reach: 4, fd: "1/25", missing: [] });
  // 20 pixels of 640, 25 times a second, are about 0.78 widths. The crop first shifts at frame 25,
  // so frame 24 is still at rest.
  const speed = (20 * 25) / 640;
  const moves = read.frames.map(({ frame, global }) => [frame, global]);
  expect(moves).toEqual(
    [21, 22, 23, 24, 25, 26, 27, 28, 29].map((frame) => [
      frame,
      expect.closeTo(frame > 24 ? speed : 0, 1),
    ]),
  );

  // The reach is cut to 12, and frame 0 has none before it, so only 1 to 12 are known.
  const first = await motionNeed(
    { file, frame: 0, fps: "25/1", reach: 30 },
    { platform: mediaFramework },
  );
  const known = first.ok ? first.frames.filter(({ dx }) => dx !== null) : [];
  expect(known.map(({ frame }) => frame)).toEqual(Array.from({ length: 12 }, (_, at) => at + 1));
  // The second need has neither a time nor a frame.
  for (const need of [{ t: 1, fps: 29.97 }, { fps: "25/1" }])
    expect(await motionNeed({ file, ...need }, { platform: mediaFramework })).toMatchObject({
      ok: false,
    });
});
