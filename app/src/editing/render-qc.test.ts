/*
 * Runs the movie checks on small movies that ffmpeg makes in a test folder, with the real media
 * tools behind them. Sound goes through renderWindows and on to measureWindows, pictures through
 * renderQc. The tests share one folder, and the first also checks that its temporary part is empty
 * again.
 */
import { mkdirSync, readdirSync } from "node:fs";
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { measureWindows } from "./render-loudness.ts";
import { probeRender, renderQc, renderWindows, windowKey } from "./render-qc.ts";

const folder = testFolder();
const deps = () => {
  // renderWindows makes its private folder inside this one, which must exist by then. `recursive`
  // lets each call repeat this without an error.
  mkdirSync(folder("tmp"), { recursive: true });
  return { platform: mediaFramework, tmpdir: folder("tmp") };
};

// 61 seconds is one more than a window holds, so a second window must start at 60. The stereo case
// also has to be resampled from 44,100.
test.each([
  { sound: "stereo", layout: "aevalsrc=exprs=0.2*sin(700*t)|0:s=44100:d=61" },
  {
    sound: "5.1",
    layout: "anoisesrc=a=0.2:r=48000:d=61,pan=5.1|c0=c0|c1=c0|c2=c0|c3=c0|c4=c0|c5=c0",
  },
])("a movie's $sound is read in windows of a minute, and its folder goes", async ({ layout }) => {
  const movie = folder("Trip.mov");
  ffmpeg(
    `-f lavfi -i color=size=32x32:rate=24:duration=61 -f lavfi -i ${layout} -c:v mpeg4 -c:a aac -f mov`,
    movie,
  );
  const probed = await probeRender(movie, deps());
  expect(probed).toMatchObject({ ok: true, probe: { fps: "24/1", audio_tracks: 1 } });
  // No channel count is passed, so the first decode is done without a mix-down, and a second one
  // follows if more than two channels come out.
  const sound = await renderWindows(movie, 2, deps());
  const windows = sound.ok ? sound.windows : [];
  expect(windows.map(({ key, index, offset_s }) => [key, index, offset_s])).toEqual([
    ["render-r2", 0, 0],
    ["render-r2", 1, 60],
  ]);
  // Silence would measure minus infinity, so this shows that real sound came through.
  expect((await measureWindows(windows)).integrated_lufs).toBeGreaterThan(-30);
  expect(readdirSync(folder("tmp"))).toEqual([]);
});

test("what can't be read says why", async () => {
  const silent = folder("Silent.mov");
  ffmpeg("-f lavfi -i color=size=32x32:rate=25:duration=1 -c:v mpeg4 -f mov", silent);
  // Called alone, renderWindows doesn't know that there is no sound track and only sees the
  // conversion fail. renderQc asks the probe first and says "no-sound" instead.
  expect(await renderWindows(silent, 1, deps())).toEqual({ ok: false, why: "undecodable" });
  expect(await renderWindows(silent, 0, deps())).toEqual({ ok: false, why: "bad-revision" });
  expect(await probeRender(folder("gone.mov"), deps())).toMatchObject({ ok: false });
  expect([1, 9999, 10_000, 1.5, "1"].map(windowKey)).toEqual([
    "render-r1",
    "render-r9999",
    null,
    null,
    null,
  ]);
});

test("a movie is measured whole, and a part that can't be read is named", async () => {
  const movie = folder("Cut.mov");
  ffmpeg(
    "-f lavfi -i color=white:s=64x36:r=24:d=1 -f lavfi -i color=black:s=64x36:r=24:d=1 " +
      "-filter_complex [0:v][1:v]concat -c:v mpeg4 -f mov",
    movie,
  );
  // One second of white at 24 frames a second is frames 0 to 23, so 24 is the first black frame.
  const measured = await renderQc(movie, { revision: 2, cuts: [24] }, deps());
  expect(measured).toMatchObject({
    ok: true,
    key: "render-r2",
    windows: null,
    gaps: [{ part: "audio", why: "no-sound" }],
  });
  const [page] = measured.ok ? (measured.luma ?? []) : [];
  const { frames, black } = page as { frames: number[]; black: number[] };
  // Not every frame need be sampled, so a frame is looked up by its number, not used as an index.
  const at = (frame: number) => black[frames.indexOf(frame)];
  expect([at(21), at(23), at(24), at(27)]).toEqual([0, 0, 1, 1]);
  expect(await renderQc(movie, { revision: 0 }, deps())).toEqual({
    ok: false,
    why: "bad-revision",
  });
});
