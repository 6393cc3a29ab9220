import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { startExporter, type Exporter } from "#dev/test-kit/video/exporter.ts";
import { decodedFrames, ffmpeg, ffprobe } from "#dev/test-kit/video/ffmpeg.ts";
import { withMatrix } from "#dev/test-kit/video/recording-forms.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import type { RenderSpecWire } from "#main/shared/render-spec-wire.ts";
import { readWholeMovie } from "../mp4-read/index.ts";

const [WIDTH, HEIGHT] = [320, 180];
const span = (start: number, end: number) => ({ start, end });
const folder = testFolder();
let exporter: Exporter;
beforeAll(async () => {
  exporter = await startExporter();
});
afterAll(() => exporter.stop());

/** Sixteen columns hold each frame's number in binary, and a click sounds in each second. */
function record(name: string, rate = "30", seconds = 4): string {
  const file = folder(name);
  const number = "lum=if(mod(floor(N/pow(2\\,floor(X/20)))\\,2)\\,235\\,16):cb=128:cr=128";
  const picture = `-f lavfi -i nullsrc=s=${WIDTH}x${HEIGHT}:r=${rate}:d=${seconds},geq=${number}`;
  const click = `-f lavfi -i aevalsrc=0.8*between(mod(t\\,1)\\,0.5\\,0.5002):s=48000:d=${seconds}`;
  ffmpeg(`${picture} ${click} -pix_fmt yuv420p -c:v libx264 -qp 8 -bf 3 -c:a pcm_s16le`, file);
  return file;
}

function numbersIn(movie: string): number[] {
  const cells = ffmpeg("-i FILE -vf scale=16:1:flags=area -pix_fmt gray -f rawvideo pipe:1", movie);
  return Array.from({ length: cells.length / 16 }, (_, frame) =>
    cells
      .subarray(frame * 16, frame * 16 + 16)
      .reduce((sum, cell, bit) => sum + (cell > 128 ? 2 ** bit : 0), 0),
  );
}

/** Returns the time of the loudest sample, in seconds. */
function clickIn(movie: string): number {
  const raw = ffmpeg("-i FILE -ac 1 -ar 48000 -f f32le pipe:1", movie);
  const sound = new Float32Array(Uint8Array.from(raw).buffer).map(Math.abs);
  return sound.indexOf(sound.reduce((most, level) => Math.max(most, level), 0)) / 48_000;
}

function spec(recording: string, more: Partial<RenderSpecWire> = {}): RenderSpecWire {
  const file = folder("Trip.mp4");
  return {
    v: 1,
    output: { file, container: "mp4", codec: "h264", width: WIDTH, height: HEIGHT },
    rate: { num: 30, den: 1 },
    duration: 30,
    media: [{ id: "talk", file: recording, kind: "video" }],
    video: [{ media: "talk", seq: span(0, 30), src: span(0, 30) }],
    ...more,
  };
}

test("a movie shows exactly the planned frames, and its sound starts with them", async () => {
  const recording = record("talk.mov", "30000/1001");
  const file = folder("Trip.mov");
  const { code, lines } = await exporter.render(
    spec(recording, {
      output: { ...spec(recording).output, file, container: "mov" },
      rate: { num: 30_000, den: 1001 },
      duration: 60,
      video: [
        { media: "talk", seq: span(0, 21), src: span(70, 91) },
        { media: "talk", seq: span(21, 60), src: span(5, 44) },
      ],
      transitions: [{ at: 21, kind: "dissolve", frames: 4 }],
      audio: [{ media: "talk", seq: span(0, 60), src: span(0, 60) }],
      chapters: [
        { start: 0, name: "One" },
        { start: 30, name: "Two" },
      ],
    }),
  );
  expect(lines[0]).toEqual({ type: "start", frames: 60 });
  expect(lines.at(-1)).toMatchObject({ type: "done", file, frames: 60, duration_s: 2.002 });
  expect(code).toBe(0);

  const [picture, sound] = ffprobe(file).streams;
  expect(picture).toMatchObject({ codec_name: "h264", color_space: "bt709", color_range: "tv" });
  expect(Number(sound?.["duration"])).toBeCloseTo(2.002, 2);
  expect(ffprobe(file).chapters.map(({ tags }) => tags?.title)).toEqual(["One", "Two"]);
  const numbers = numbersIn(file);
  expect(numbers.slice(0, 19)).toEqual(Array.from({ length: 19 }, (_, at) => 70 + at));
  // The first half of the dissolve shows mostly the outgoing clip.
  expect(numbers.slice(19, 23)).toEqual([89, 90, 5, 6]);
  expect(numbers.slice(23)).toEqual(Array.from({ length: 37 }, (_, at) => 7 + at));
  expect(Math.abs(clickIn(file) - 0.5)).toBeLessThan(0.001);
  expect(decodedFrames(file, "a").length).toBeGreaterThan(80);
});

test("colours come back as they were recorded", async () => {
  const recording = folder("bars.mov");
  const tags = "-colorspace bt709 -color_primaries bt709 -color_trc bt709";
  const bars = `-f lavfi -i smptehdbars=s=${WIDTH}x${HEIGHT}:r=30:d=1 -pix_fmt yuv420p`;
  ffmpeg(`${bars} ${tags} -c:v libx264 -qp 2`, recording);
  const shot = spec(recording, { duration: 3, video: [] });
  await exporter.render({
    ...shot,
    video: [{ media: "talk", seq: span(0, 3), src: span(0, 3) }],
  });
  const read = (file: string) =>
    ffmpeg("-i FILE -frames:v 1 -vf format=yuv444p -f rawvideo pipe:1", file);
  const [wanted, made] = [read(recording), read(shot.output.file)];
  for (const bar of [0.06, 0.2, 0.3, 0.42, 0.5, 0.6, 0.7, 0.8, 0.95]) {
    const at = 50 * WIDTH + Math.floor(bar * WIDTH);
    for (const plane of [0, 1, 2]) {
      const pixel = at + plane * WIDTH * HEIGHT;
      expect(Math.abs(wanted[pixel]! - made[pixel]!)).toBeLessThanOrEqual(2);
    }
  }
});

test("a movie has the edit's colour table laid on it", async () => {
  const night = folder("night.cube");
  writeFileSync(night, `LUT_3D_SIZE 2\n${"0 0 0\n".repeat(8)}`);
  const shot = spec(record("talk.mov", "30", 1), { lut: { media: "night" } });
  shot.media.push({ id: "night", file: night, kind: "lut" });
  const { code } = await exporter.render(shot);
  expect(code).toBe(0);
  expect(numbersIn(shot.output.file)).toEqual(Array(30).fill(0));
});

// A phone mirrors the front camera's picture by the track's matrix: a, b, c, d, x and y.
test.each([
  {
    held: "one way",
    matrix: [-1, 0, 0, 1, WIDTH, 0],
    corners: ["white", "white", "black", "gray"],
  },
  {
    held: "the other way",
    matrix: [1, 0, 0, -1, 0, HEIGHT],
    corners: ["gray", "black", "white", "white"],
  },
])("a mirrored selfie stands in the movie as it plays everywhere, held $held", async (phone) => {
  const selfie = folder("selfie.mov");
  // White above, and a grey corner on the lower left.
  const boxes = "drawbox=0:0:320:90:white:fill,drawbox=0:90:160:90:gray:fill";
  const picture = `-f lavfi -i color=black:s=${WIDTH}x${HEIGHT}:r=30:d=1,${boxes}`;
  ffmpeg(`${picture} -pix_fmt yuv420p -c:v libx264`, selfie);
  const bytes = readFileSync(selfie);
  withMatrix(bytes, phone.matrix);
  writeFileSync(selfie, bytes);
  const shot = spec(selfie);
  expect((await exporter.render(shot)).code).toBe(0);
  const small = "-frames:v 1 -vf scale=2:2:flags=area -pix_fmt gray -f rawvideo pipe:1";
  const corners = [...ffmpeg(`-i FILE ${small}`, shot.output.file)];
  expect(corners.map((light) => (light > 200 ? "white" : light > 60 ? "gray" : "black"))).toEqual(
    phone.corners,
  );
});

test.each(["video", "audio"] as const)(
  "a recording with one damaged moment still makes a movie: %s",
  async (kind) => {
    const recording = folder("damaged.mp4");
    const picture = "-f lavfi -i testsrc2=s=320x180:r=30:d=4,noise=alls=15:allf=t";
    const sound = "-f lavfi -i sine=frequency=440:sample_rate=48000:duration=4";
    ffmpeg(`${picture} ${sound} -pix_fmt yuv420p -c:v libx264 -bf 2 -g 30 -c:a aac`, recording);
    const bytes = readFileSync(recording);
    const read = async (at: number, length: number) =>
      Uint8Array.from(bytes.subarray(at, at + length));
    const { tracks } = await readWholeMovie(read, bytes.length);
    // One picture, or 21 ms of the sound, as by a bad spot on a memory card.
    const { offset, size } = tracks.find((track) => track.kind === kind)!.samples[40]!;
    writeFileSync(recording, bytes.fill(0, offset, offset + size));
    const clip = { media: "talk", seq: span(0, 110), src: span(0, 110) };
    const shot = spec(recording, { duration: 110, video: [clip], audio: [clip] });
    const { code, lines } = await exporter.render(shot);
    expect(lines.at(-1)).toMatchObject({ type: "done", frames: 110 });
    expect(code).toBe(0);
  },
);

test("music is mastered to its target, and a missing font is told", async () => {
  const recording = record("talk.mov");
  const song = folder("song.wav");
  ffmpeg("-f lavfi -i anoisesrc=a=0.1:d=5:c=pink -ac 2 -ar 44100", song);
  const style = { font: "No Such Font", face: "Bold", size_pct: 8, color: "#ffffff" };
  const shot = spec(recording, {
    v: 3,
    duration: 90,
    loudness: { lufs: -16, true_peak_db: -1 },
    music: { media: "song", seq: span(0, 90) },
    titles: [{ seq: span(0, 9), text: "Hello", style: { ...style, place: { x: 0.5, y: 0.5 } } }],
  });
  shot.media.push({ id: "song", file: song, kind: "audio" });
  shot.video = [{ media: "talk", seq: span(0, 90), src: span(0, 90) }];
  const { code, lines } = await exporter.render(shot);
  expect(code).toBe(0);
  expect(lines).toContainEqual({
    type: "warning",
    code: "font_missing",
    font: "No Such Font Bold",
  });
  const meter = "-af ebur128=metadata=1,ametadata=print:file=- -f null -";
  const measured = ffmpeg(`-i FILE ${meter}`, shot.output.file).toString();
  const loudness = [...measured.matchAll(/r128\.I=([-\d.]+)/g)].at(-1)?.[1];
  expect(Math.abs(Number(loudness) + 16)).toBeLessThan(0.5);
});

describe("an export that fails says why, and leaves nothing behind", () => {
  test.each<{ name: string; change: (shot: RenderSpecWire) => void; line: object }>([
    {
      name: "a bad value",
      change: (shot) => (shot.output.width = 15),
      line: { code: "spec_invalid", message: "$.output.width: must be from 16 to 8192" },
    },
    {
      name: "a recording that is too short",
      change: (shot) => (shot.video = [{ media: "talk", seq: span(0, 30), src: span(10, 40) }]),
      line: {
        code: "spec_invalid",
        message: "$.video[0].src: ends after its recording (30 frames)",
      },
    },
    {
      name: "a missing recording",
      change: (shot) => (shot.media[0]!.file = "/gone.mov"),
      line: { code: "media_missing", media: "talk" },
    },
    {
      name: "an encoder that this computer lacks",
      change: (shot) => (shot.output.codec = "hevc"),
      line: { code: "codec_unsupported" },
    },
    {
      name: "a file of that name",
      change: (shot) => writeFileSync(shot.output.file, "the user's own"),
      line: { code: "out_exists", message: "the movie's file already exists" },
    },
  ])("$name", async ({ change, line }) => {
    const shot = spec(record("talk.mov", "30", 1));
    change(shot);
    const before = readdirSync(folder());
    const { code, lines } = await exporter.render(shot);
    expect(lines.at(-1)).toMatchObject({ type: "error", ...line });
    expect(code).toBe(1);
    expect(readdirSync(folder())).toEqual(before);
  });

  test("a cancel", async () => {
    const shot = spec(record("talk.mov", "30", 1));
    const before = readdirSync(folder());
    const { code, lines } = await exporter.render(shot, (line, cancel) => {
      if (line["type"] === "start") cancel();
    });
    expect([code, lines.at(-1)]).toEqual([2, { type: "error", code: "cancelled" }]);
    expect(readdirSync(folder())).toEqual(before);
  });
});
