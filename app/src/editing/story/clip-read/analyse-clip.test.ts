/*
 * Runs the clip analysis against real media tools, then with a scripted decoder. The first test
 * makes a short film and follows the fallback from an unreadable proxy to the clip, down to the
 * packed summary and the plain track. The second looks only at which times are asked for in a very
 * long clip. The last one checks that safeRun turns down a program outside the media tools.
 */
import { mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework, runMediaTool } from "#dev/test-kit/video/media-framework.ts";
import type { Platform } from "#main/platform/types.ts";
import { unpackClipSummary } from "../../analysis/summary.ts";
import { defaultAnalyseClip } from "./analyse-clip.ts";
import { safeRun } from "./safe-run.ts";

const folder = testFolder();

test("measures a clip, and reads the clip itself when its small copy does not open", async () => {
  const tone = "-f lavfi -i sine=440:d=3";
  ffmpeg(`-f lavfi -i testsrc2=s=320x180:d=3:r=25 ${tone} -c:v libx264 FILE`, folder("a.mov"));
  // Text in place of a movie makes the first picture read fail, so defaultAnalyseClip chooses its
  // source again with proxy set to null.
  writeFileSync(folder("a.lrv"), "no movie");
  mkdirSync(folder("tmp"));
  const clip = {
    id: "c001",
    file: folder("a.mov"),
    fps: { num: 25, den: 1 },
    duration_s: 3,
    proxy: { file: folder("a.lrv"), fps: "25/1", duration_s: 3 },
  };
  const context = {
    platform: mediaFramework,
    run: runMediaTool,
    signal: { aborted: false },
    tmpdir: folder("tmp"),
  };
  const analysis = await defaultAnalyseClip(clip, context);
  if (!analysis.ok) throw new Error(analysis.why);
  expect(analysis.source).toEqual({ proxy: false, why: "the proxy could not be read" });
  const { q, s, sig } = unpackClipSummary(analysis.summary);
  // One value a second, so 3 for this clip, whereas the track below holds 6 for the same 3
  // seconds.
  expect(q?.sharp).toHaveLength(3);
  expect(q?.sharp.every((value) => value > 10)).toBe(true);
  expect(s).toMatchObject({ dur_s: expect.closeTo(3, 1), speech_s: 0 });
  expect(sig?.dhash).toHaveLength(3);
  // The trip through JSON shows that the series are plain lists. A typed array would come back as
  // an object with the indexes as its names.
  expect(JSON.parse(JSON.stringify(analysis.track.quality))).toMatchObject({
    n: 6,
    black: [0, 0, 0, 0, 0, 0],
  });
  // The temporary folders are made in here, and the analysis must have removed its own by the time
  // it resolves.
  expect(readdirSync(folder("tmp"))).toEqual([]);
});

test("a clip that is too long for one read is measured from its start", async () => {
  const asked: number[] = [];
  const decode: Platform["video"]["decode"] = async (kind, { req }) => {
    // Only the picture is answered. Sound that cannot be decoded becomes null in the analysis and
    // does not fail it.
    if (kind !== "quality") return { ok: false, reason: "failed" };
    const { items } = req as { items: { t: [value: number, timescale: number] }[] };
    // Times arrive as a value and a timescale, and their quotient is the second in the clip.
    asked.push(...items.map(({ t: [value, timescale] }) => value / timescale));
    // Every frame is reported as damaged, yet the decoder itself succeeded, so the analysis is
    // still expected to be ok.
    return { ok: true, stdout: JSON.stringify(items.map(() => ({ error: "damaged" }))) };
  };
  const clip = { id: "c001", file: folder("long.mov"), fps: { num: 25, den: 1 }, proxy: null };
  const analysis = await defaultAnalyseClip(
    { ...clip, duration_s: 8000 },
    {
      platform: { ...mediaFramework, video: { ...mediaFramework.video, decode } },
      run: runMediaTool,
      signal: { aborted: false },
      tmpdir: folder(),
    },
  );
  expect(analysis.ok).toBe(true);
  // The clip lasts 8000 s, but readPictures cuts the length to Q_MAX_LENGTH_S, so the last time
  // asked for is 7199.5 and not one close to 8000.
  expect(asked.at(-1)).toBeCloseTo(7199.5, 1);
});

test("runs nothing but the system's media tools", async () => {
  const { signal } = new AbortController();
  await expect(safeRun(mediaFramework.apps, signal)("/bin/sh", ["-c", "id"])).rejects.toMatchObject(
    {
      code: "EREFUSED",
    },
  );
});
