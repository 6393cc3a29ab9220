import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { type Exporter, startExporter } from "#dev/test-kit/video/exporter.ts";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { type Edit, withEdits } from "#dev/test-kit/video/movie-boxes.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { isSampled, sampleFrames } from "#main/editing/analysis/skin/index.ts";
import {
  buildMultiSheet,
  buildStills,
  sampleExactLuma,
  sampleQuality,
  sampleSignatures,
} from "#main/editing/frames/index.ts";
import { decodeSource } from "#main/jobs/listener/index.ts";
import { probeMediaDetail } from "#main/jobs/listener/media-probe.ts";
import type { Platform } from "#main/platform/types.ts";

const folder = testFolder();
let exporter: Exporter;
beforeAll(async () => {
  exporter = await startExporter();
});
afterAll(() => exporter.stop());

const FPS = "24000/1001";
const H264 = "-pix_fmt yuv420p -c:v libx264 -qp 2 -bf 2 -g 12";

/** Each frame is brighter than the one before, and its right half is orange. */
function brighter(name: string, more = "-an"): string {
  const file = folder(name);
  const grey = "geq=lum=16+3*N:cb=128:cr=128,drawbox=160:0:160:180:color=0xE09060:t=fill";
  ffmpeg(`-f lavfi -i color=s=320x180:r=${FPS}:d=3,${grey} ${H264} ${more} FILE`, file);
  return file;
}

/** Turned clockwise, what was on the right is below. */
function turned(): string {
  const file = folder("turned.mov");
  ffmpeg("-i FILE -c copy -metadata:s:v rotate=270 -f mov", brighter("flat.mov"), file);
  return file;
}

/** By its brightness. ffmpeg rounds down. */
const numberOf = (luma = 0) => Math.round((luma + 1) / 3.493);

/** The two roads by which the app reads recordings answer alike. */
describe.each<{ name: string; platform: () => Pick<Platform, "id" | "apps" | "video"> }>([
  { name: "the export page", platform: () => exporter.platform },
  { name: "the media framework", platform: () => mediaFramework },
])("$name", ({ platform }) => {
  const deps = () => ({ platform: platform() });

  test("gives the frames asked for", async () => {
    const file = brighter("talk.mp4", "-video_track_timescale 90000");
    const asked = [1, 2, 3, 41, 70];
    const exact = await sampleExactLuma(file, [...asked, 99], deps(), { fps: FPS });
    if (!exact.ok) throw new Error(exact.why);
    expect(exact.frames.map(({ luma }) => numberOf(luma[0]))).toEqual(asked);
    expect(exact.missing).toEqual([{ frame: 99, error: "no picture" }]);

    const small = await sampleSignatures(file, asked, deps(), { fps: FPS });
    if (!small.ok) throw new Error(small.why);
    expect(small.samples.map(({ frame, luma }) => [frame, numberOf(luma[0])])).toEqual(
      asked.map((frame) => [frame, frame]),
    );

    const read = await sampleQuality(file, deps(), { fps: FPS, duration_s: 3.003 });
    if (!read.ok) throw new Error(read.why);
    expect(read.missing).toEqual([]);
    // One frame is 3.5 levels brighter than the one before.
    for (const { a, b } of read.pairs) expect(Math.abs(b[0]! - a[0]! - 3.5)).toBeLessThan(2);
    expect(read.crops).toHaveLength(3);
  });

  test("shows a turned recording upright", async () => {
    const file = turned();
    const { media, detail } = await probeMediaDetail(file, deps());
    expect(media).toMatchObject({ width: 180, height: 320, audio_tracks: 0 });
    expect(detail.rotation).toBe(90);

    const stills = await buildStills(file, [10], deps(), { fps: FPS, long: 160 });
    expect(stills).toMatchObject({ stills: [{ width: 90, height: 160 }] });
  });

  test("draws a sheet from several recordings", async () => {
    const [one, two] = [brighter("one.mp4"), brighter("two & more.mp4")];
    const tiles = [
      { id: "a1", file: one, frame: 3, fps: FPS },
      { id: "b2", file: two, frame: 40, fps: FPS },
      { id: "c3", file: folder("gone.mp4"), frame: 0, fps: FPS },
    ];
    const sheet = await buildMultiSheet(tiles, deps(), {});
    if (!sheet.ok) throw new Error(sheet.why);
    expect(sheet.tiles.map(({ id, at }) => [id, at])).toEqual([
      ["a1", 3],
      ["b2", 40],
      ["c3", null],
    ]);
    const file = folder("sheet.jpg");
    writeFileSync(file, sheet.jpeg);
    const grey = ffmpeg("-i FILE -pix_fmt gray -f rawvideo pipe:1", file);
    const lights = sheet.tiles.map(({ box: [x, y] }) => grey[(y + 20) * sheet.width + x + 40]);
    expect(lights[1]! - lights[0]!).toBeGreaterThan(100);
  });

  test("writes the sound as a WAV file", async () => {
    const file = folder("talk.mov");
    const click = "aevalsrc=0.8*between(t\\,0.5\\,0.501):s=44100:d=2";
    ffmpeg(`-f lavfi -i ${click} -ac 2 -c:a aac -f mov`, file);
    const out = folder("out.wav");
    const req = { rate: 16_000, channels: 1 };
    expect(await platform().video.decode("sound", { file, outFile: out, req })).toEqual({
      ok: true,
      stdout: "",
    });
    const raw = ffmpeg("-i FILE -ac 1 -f s16le pipe:1", out);
    const sound = new Int16Array(Uint8Array.from(raw).buffer).map(Math.abs);
    expect(Math.abs(sound.length - 32_000)).toBeLessThan(600);
    expect(sound.indexOf(Math.max(...sound)) / 16_000).toBeCloseTo(0.5, 2);
    expect(readFileSync(out).readUInt32LE(24)).toBe(16_000);
  });

  test.each([1, 2])(
    "lets the editing lane hear a recording's own channels: %i",
    async (channels) => {
      const file = folder("talk.mp4");
      ffmpeg(`-f lavfi -i sine=d=1:r=48000 -ac ${channels} -c:a aac -f mp4`, file);
      const source = await decodeSource(file, { platform: platform(), tmpDir: folder() });
      expect(source.channels).toBe(channels);
      expect(source.bytes / channels / 32_000).toBeCloseTo(1, 1);
      source.close();
      expect(readdirSync(folder())).toEqual(["talk.mp4"]);
    },
  );
});

test.each<{ name: string; picture: Edit[]; sound: Edit[]; shown: number[]; beeps: number[] }>([
  {
    name: "a recording trimmed at both ends",
    picture: [[0.5005, 1.001]],
    sound: [[0.5005, 1.001]],
    shown: [12, 22],
    beeps: [0.4],
  },
  {
    name: "a recording whose picture and sound are cut at different places",
    picture: [
      [0, 1.001],
      [2.002, 1.001],
    ],
    sound: [
      [null, 0.25],
      [1.75, 0.5],
      [0.75, 0.5],
    ],
    shown: [0, 10, 54],
    beeps: [0.6, 0.9],
  },
])("plays $name", async ({ picture, sound, shown, beeps }) => {
  const deps = { platform: exporter.platform };
  const beep = "aevalsrc=0.8*between(t\\,0.9\\,0.901)+0.8*between(t\\,2.1\\,2.101):s=48000:d=3";
  const file = folder("cut.mov");
  ffmpeg(`-i FILE -f lavfi -i ${beep} -c:v copy -c:a pcm_s16le`, brighter("flat.mov"), file);
  writeFileSync(file, withEdits(readFileSync(file), { vide: picture, soun: sound }));
  const { media } = await probeMediaDetail(file, deps);
  const length = picture.reduce((sum, [, seconds]) => sum + seconds, 0);
  expect(media.duration_s).toBeCloseTo(length, 2);

  const asked = [0, 10, 30].slice(0, shown.length);
  const exact = await sampleExactLuma(file, asked, deps, { fps: FPS });
  if (!exact.ok) throw new Error(exact.why);
  expect(exact.frames.map(({ luma }) => numberOf(luma[0]))).toEqual(shown);

  const out = folder("out.wav");
  await exporter.platform.video.decode("sound", { file, outFile: out, req: { rate: 16_000 } });
  const raw = ffmpeg("-i FILE -ac 1 -f s16le pipe:1", out);
  const heard = [...new Int16Array(Uint8Array.from(raw).buffer).entries()]
    .filter(([, level]) => Math.abs(level) > 8000)
    .map(([at]) => Math.round(at / 1600) / 10);
  expect([...new Set(heard)]).toEqual(beeps);
});

test("reads raw pixels, scaled or cropped, of an upright picture", async () => {
  const [whole, part] = await sampleFrames(
    turned(),
    [
      { t: 0.5, max: 160 },
      { t: 0.5, crop: { x: 0, y: 150, w: 50, h: 20 } },
    ],
    { platform: exporter.platform },
    { source: { width: 180, height: 320 } },
  );
  if (!whole || !part || !isSampled(whole) || !isSampled(part)) throw new Error("no picture");
  expect([whole.width, whole.height, part.width, part.height]).toEqual([90, 160, 50, 20]);
  const isOrange = ({ data, width }: typeof whole, row: number) =>
    data[(row * width + 20) * 4]! > 150;
  expect([20, 140].map((row) => isOrange(whole, row))).toEqual([false, true]);
  expect([2, 17].map((row) => isOrange(part, row))).toEqual([false, true]);
});

test("a file that is no recording is refused with a reason", async () => {
  const file = folder("notes.mov");
  ffmpeg("-f lavfi -i sine=d=1 -c:a pcm_s16le -f wav", file);
  const { video } = exporter.platform;
  expect(await video.decode("stills", { file, outFile: folder(), req: {} })).toMatchObject({
    ok: false,
    error: { message: "the recording has no picture" },
  });
});
