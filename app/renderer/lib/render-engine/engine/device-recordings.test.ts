import { writeFileSync } from "node:fs";
import { afterAll, beforeAll, expect, test } from "vitest";
import { DEVICE_RECORDINGS, SECONDS, TONE_HZ } from "#dev/test-kit/video/device-recordings.ts";
import { startExporter, type Exporter } from "#dev/test-kit/video/exporter.ts";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { buildMultiSheet } from "#main/editing/frames/index.ts";

const folder = testFolder();
let exporter: Exporter;
beforeAll(async () => {
  exporter = await startExporter();
});
afterAll(() => exporter.stop());

/** Each recording's part of the movie, in frames. */
const [PART, FPS, RATE] = [15, 30, 16_000];
const GREY = [128, 128, 128];

interface Pixels {
  data: Uint8Array;
  width: number;
}
const colourAt = ({ data, width }: Pixels, x: number, y: number) =>
  data.subarray((Math.round(y) * width + Math.round(x)) * 3).subarray(0, 3);
const isNear = (seen: Uint8Array, wanted: readonly number[]) =>
  wanted.every((value, at) => Math.abs(value - seen[at]!) <= 14);

function soundOf(file: string): Int16Array {
  const raw = ffmpeg(`-i FILE -map 0:a -ac 1 -ar ${RATE} -f s16le pipe:1`, file);
  return new Int16Array(Uint8Array.from(raw).buffer);
}

function hasTone(sound: Int16Array): boolean {
  const turns = sound.filter((level, at) => at > 0 && level >= 0 !== sound[at - 1]! >= 0).length;
  return Math.abs(turns / 2 / (sound.length / RATE) - TONE_HZ) < 0.04 * TONE_HZ;
}

test("recordings can be exported, looked at and listened to in every form that devices write", async () => {
  const recordings = DEVICE_RECORDINGS.map((one, at) => ({ ...one, file: folder(`${at}.mp4`) }));
  for (const { make, file } of recordings) await make(file);
  const all = recordings.map(({ name }) => name);
  const { platform } = exporter;

  const movie = folder("Movie.mp4");
  const clips = recordings.map((_, at) => ({
    media: `m${at}`,
    seq: { start: at * PART, end: (at + 1) * PART },
    src: { start: 42, end: 42 + PART }, // begins before a key picture, and past the damage
  }));
  const duration = clips.length * PART;
  const { lines } = await exporter.render({
    v: 1,
    output: { file: movie, container: "mp4", codec: "h264", width: 320, height: 180 },
    rate: { num: FPS, den: 1 },
    duration,
    media: recordings.map(({ file }, at) => ({ id: `m${at}`, file, kind: "video" })),
    video: clips,
    audio: clips,
  });
  expect(lines.at(-1)).toMatchObject({ type: "done", frames: duration });
  const small = "scale=4:4:flags=area:in_color_matrix=bt709,format=rgb24";
  const frames = ffmpeg(`-i FILE -vf ${small} -f rawvideo pipe:1`, movie);
  const sound = soundOf(movie);
  const shown = recordings.filter(({ top }, at) => {
    const data = frames.subarray((at * PART + 7) * 48);
    const picture = { data, width: 4 };
    const isScene =
      isNear(colourAt(picture, 0, 0), top) &&
      isNear(colourAt(picture, 0, 3), GREY) &&
      isNear(colourAt(picture, 3, 3), [0, 0, 0]);
    const from = ((at * PART + 2) * RATE) / FPS;
    return isScene && hasTone(sound.subarray(from, from + ((PART - 4) * RATE) / FPS));
  });
  expect(shown.map(({ name }) => name)).toEqual(all);

  const tiles = recordings.map(({ file }, at) => ({ id: `r${at}`, file, frame: 14, fps: "30/1" }));
  const sheet = await buildMultiSheet(tiles, { platform }, {});
  if (!sheet.ok) throw new Error(sheet.why);
  writeFileSync(folder("Sheet.jpg"), sheet.jpeg);
  const pixels = {
    data: ffmpeg("-i FILE -vf format=rgb24 -f rawvideo pipe:1", folder("Sheet.jpg")),
    width: sheet.width,
  };
  const drawn = recordings.filter(({ top }, at) => {
    const [x, y, w, h] = sheet.tiles[at]!.box;
    const [left, right, above, below] = [x + w / 4, x + (3 * w) / 4, y + h * 0.4, y + h * 0.55];
    return (
      isNear(colourAt(pixels, left, above), top) &&
      isNear(colourAt(pixels, left, below), GREY) &&
      isNear(colourAt(pixels, right, below), [0, 0, 0])
    );
  });
  expect(drawn.map(({ name }) => name)).toEqual(all);

  const listened = recordings.filter(({ isAboutSound }) => isAboutSound);
  for (const { name, file } of listened) {
    const outFile = `${file}.wav`;
    const req = { rate: RATE, channels: 1 };
    expect(await platform.video.decode("sound", { file, outFile, req }), name).toMatchObject({
      ok: true,
    });
    const heard = soundOf(outFile);
    expect([heard.length / RATE, hasTone(heard)], name).toEqual([expect.closeTo(SECONDS, 0), true]);
  }
});
