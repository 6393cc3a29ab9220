/*
 * Checks the quality reads, from choosing a source and planning times to cutting the decoded bytes
 * into pictures. The first two tests are plain arithmetic. The third puts a stub in the decoder's
 * place that writes prepared bytes, and the last renders a clip whose brightness tells a frame's
 * number and reads it through the media framework.
 */
import { writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import type { Platform } from "#main/platform/types.ts";
import { chooseQualitySource, planQualityItems, sampleExactLuma, sampleQuality } from "./index.ts";

const PAL = { num: 1, den: 25 };

// The slack is 0.5 s for a clip of 10 s and 1 % for one of 1000 s, which is 10 s, so the rows lie
// just inside and just outside both limits.
test.each([
  { length: 10, proxyLength: 10.4, why: "proxy" },
  { length: 10, proxyLength: 10.6, why: "the proxy's length does not match" },
  { length: 1000, proxyLength: 1009, why: "proxy" },
  { length: 1000, proxyLength: 1011, why: "the proxy's length does not match" },
  { length: 10, proxyLength: 0, why: "a length is unknown" },
  { length: 10, proxyLength: 10, fps: null, why: "the proxy's frame rate is unknown" },
])("for $length s and a copy of $proxyLength s: $why", ({ length, proxyLength, fps = 30, why }) => {
  const proxy = { file: "/a.lrv", fps, duration_s: proxyLength };
  const source = chooseQualitySource({ file: "/a.mp4", fps: 25, duration_s: length, proxy });
  expect(source).toMatchObject({ why, file: why === "proxy" ? "/a.lrv" : "/a.mp4" });
});

test("plans two pairs and a crop a second, and one crop for less than two frames", () => {
  expect(planQualityItems(1.2, PAL)).toEqual([
    ["p", 0],
    ["c", 0],
    ["p", 0.5],
    ["p", 1],
    ["c", 1],
  ]);
  // Two frames at 25 a second take 0.08 s, so no pair fits into 0.06 s.
  expect(planQualityItems(0.06, PAL)).toEqual([["c", 0]]);
  expect(() => planQualityItems(1e9, PAL)).toThrow("too long for one quality read");
});

const folder = testFolder();

test("a crop without a picture leaves the pairs around it whole", async () => {
  const decode: Platform["video"]["decode"] = async (_kind, { outFile = "" }) => {
    // Two pairs of 2 × 128 × 72 = 18,432 bytes each. The failed crop between them adds no bytes,
    // so the second pair must be found right behind the first.
    writeFileSync(outFile, Buffer.concat([Buffer.alloc(18_432, 1), Buffer.alloc(18_432, 2)]));
    return { ok: true, stdout: '[{"at":[0,25]},{"error":"damaged"},{"at":[12,25]}]' };
  };
  const deps = { platform: { video: { decode } }, tmpdir: folder() };
  const read = await sampleQuality("/a.mov", deps, { fps: 25, duration_s: 0.7 });
  expect(read).toMatchObject({ crops: [], missing: [{ kind: "crop", t: 0, error: "damaged" }] });
  expect("pairs" in read && read.pairs.map(({ t, a, b }) => [t, a[0], b.at(-1)])).toEqual([
    [0, 1, 1],
    [0.48, 2, 2],
  ]);
});

test("reads exact frames and their neighbours from a recording with rounded frame times", async () => {
  const file = folder("brighter.mp4");
  const brighter = "geq=lum=16+2*N:cb=128:cr=128";
  const clock = "-video_track_timescale 90000"; // 23.976 frames a second do not fit it exactly
  const made = `-f lavfi -i color=s=320x180:r=24000/1001:d=3 -vf ${brighter} -c:v libx264 -qp 0`;
  ffmpeg(`${made} ${clock} FILE`, file);
  const deps = { platform: mediaFramework };
  const options = { fps: "24000/1001" };
  // Frame N is drawn with luma 16 + 2N. Stretching video range to 0–255 multiplies by 255 / 219,
  // so one frame adds about 2.328 to the grey that is read.
  const frameOf = (luma: number | undefined) => Math.round((luma ?? 0) / 2.328);

  const asked = [1, 2, 3, 41, 70];
  const exact = await sampleExactLuma(file, [...asked, 99], deps, options);
  if (!exact.ok) throw new Error(exact.why);
  expect(exact.frames.map(({ luma }) => frameOf(luma[0]))).toEqual(asked);
  expect(exact.missing).toEqual([{ frame: 99, error: "no picture" }]);

  // The last pair may start at 3.003 − 0.083 = 2.92 s: six pairs from 0 to 2.5 s, and crops at 0,
  // 1 and 2 s.
  const read = await sampleQuality(file, deps, { ...options, duration_s: 3.003 });
  if (!read.ok) throw new Error(read.why);
  expect(read.pairs).toHaveLength(6);
  for (const { a, b } of read.pairs) expect(frameOf(b[0])).toBe(frameOf(a[0]) + 1);
  expect(read.crops).toHaveLength(3);
});
