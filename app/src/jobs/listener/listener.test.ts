import { readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { describe, expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import type { AppsArea, Decoded, Platform } from "#main/platform/types.ts";
import { frameRateOf } from "./frame-rate.ts";
import {
  audioWindows,
  bufferSource,
  decodeChannels,
  decodeSource,
  monoOf,
  monoSource,
  parseMediaDetail,
  parseMediaProbe,
  probeRecording,
  probeSound,
  readStartTimecode,
} from "./index.ts";

const folder = testFolder();

test.each([
  { nominal: 29.98, frame: null, rate: "30000/1001" },
  { nominal: 15, frame: null, rate: null },
  { nominal: 25, frame: { value: 1, timescale: 25 }, rate: "25/1" },
  { nominal: 23.976, frame: { value: 25, timescale: 600 }, rate: "24000/1001" },
  { nominal: 0, frame: { value: 1001, timescale: 60_000 }, rate: "60000/1001" },
  { nominal: 241, frame: null, rate: "240/1" },
  { nominal: 241.5, frame: null, rate: null },
  { nominal: 1, frame: null, rate: null },
])("$nominal frames a second, the shortest $frame, is $rate", ({ nominal, frame, rate }) => {
  expect(frameRateOf(nominal, frame)).toBe(rate);
});

describe("a recording starts at the timecode", () => {
  const picture = (rate: string) =>
    `-f lavfi -i color=size=32x32:rate=${rate}:duration=0.2 -c:v mpeg4`;
  test.each([
    {
      rate: "25",
      timecode: "01:00:00:00",
      found: { tc_start_s: 3600, frames: 90_000, drop: false },
    },
    {
      rate: "30000/1001",
      timecode: "01:00:00;00",
      found: { tc_start_s: 3599.9964, frames: 107_892, drop: true },
    },
    { rate: "25", timecode: "00:00:00:00", found: { tc_start_s: 0, frames: 0, drop: false } },
  ])("$timecode at $rate", ({ rate, timecode, found }) => {
    ffmpeg(`${picture(rate)} -timecode ${timecode} -f mov`, folder("clip.mov"));
    expect(readStartTimecode(folder("clip.mov"))).toMatchObject(found);
  });

  test("or has none, also when the file is damaged", () => {
    ffmpeg(`${picture("25")} -f mp4`, folder("plain.mp4"));
    const whole = readFileSync(folder("plain.mp4"));
    writeFileSync(folder("cut.mp4"), whole.subarray(0, whole.length - 200));
    writeFileSync(folder("text.mp4"), "not a movie at all");
    for (const file of ["plain.mp4", "cut.mp4", "text.mp4", "none.mp4"]) {
      expect(readStartTimecode(folder(file))).toBeNull();
    }
  });
});

const PHONE = {
  duration: ["6000", 600, 1],
  fps: 29.98,
  width: 1920,
  height: 1080,
  transform: [0, 1, -1, 0],
  display: [-1080, 1920],
  videoTracks: 1,
  audioTracks: 1,
  audioRate: 44_100,
  audioChannels: 1,
  codec: "avc1",
  meta: [
    ["com.apple.quicktime.make", "Apple"],
    ["com.apple.quicktime.make", "Other"],
    ["common.creationDate", 7],
  ],
};

test("the media framework's answer is read field by field", () => {
  const text = JSON.stringify(PHONE);
  expect(parseMediaProbe(text)).toMatchObject({
    duration_s: 10,
    fps: "30000/1001",
    width: 1080,
    height: 1920,
    rotated: true,
  });
  expect(parseMediaDetail(text)).toMatchObject({
    rotation: 90,
    codec: "avc1",
    color: null,
    hdr: null,
    meta: { make: "Apple", "common.creationDate": 7 },
  });
  const turned = (transform: number[]) =>
    parseMediaDetail(JSON.stringify({ transform, codec: "abc" }));
  expect([
    turned([0, -1, 1, 0])?.rotation,
    turned([-1, 0, 0, -1])?.rotation,
    turned([])?.codec,
  ]).toEqual([270, 180, null]);
  expect([parseMediaProbe("[]"), parseMediaDetail("{")]).toEqual([null, null]);
});

describe("a recording's facts", () => {
  /** Answers as the media framework and the metadata index would. */
  function computer(probe: object | string, index = "", id: Platform["id"] = "mac") {
    const asked: string[] = [];
    const answer: Decoded =
      typeof probe === "string"
        ? { ok: false, reason: "failed", detail: probe }
        : { ok: true, stdout: JSON.stringify(probe) };
    const apps: Pick<AppsArea, "tool" | "toolPath"> = {
      toolPath: (name) => (id === "mac" ? `/usr/bin/${name}` : null),
      tool: async (name) => {
        asked.push(name);
        return { stdout: index, stderr: "" };
      },
    };
    const platform = { id, apps, video: { decode: async () => answer } } as unknown as Platform;
    return { platform, asked };
  }
  const INDEX =
    "kMDItemDurationSeconds    = 12.5\nkMDItemPixelWidth = 640\nkMDItemPixelHeight = (null)\nkMDItemAudioSampleRate = 48000\n";

  test("come from the framework alone when it knows them all", async () => {
    const { platform, asked } = computer(PHONE);
    expect(await probeRecording("/a.mov", { platform })).toEqual({
      duration_s: 10,
      width: 1080,
      height: 1920,
      audio_rate: 44_100,
      audio_channels: 1,
      fps: "30000/1001",
      assumed: [],
    });
    expect(asked).toEqual([]);
  });

  test("are filled from the index, then assumed and named", async () => {
    const { platform, asked } = computer("no such track", INDEX);
    expect(await probeRecording("/a.mov", { platform, fps: "25/1" })).toMatchObject({
      duration_s: 12.5,
      width: 1080,
      audio_rate: 48_000,
      fps: "25/1",
      assumed: ["size", "audio channels"],
    });
    expect(asked).toEqual(["mdls"]);
  });

  test("are read of a silent video that is only looked at", async () => {
    const { platform } = computer({ ...PHONE, audioTracks: 0 });
    const facts = await probeRecording("/a.mov", { platform, maybeSilent: true });
    expect(facts).toMatchObject({ duration_s: 10, width: 1080, fps: "30000/1001" });
  });

  test.each([
    { probe: { ...PHONE, audioTracks: 0 }, why: "the recording has no sound to edit by" },
    {
      probe: { ...PHONE, videoTracks: 0, width: null },
      why: "the recording has no picture to edit",
    },
    { probe: "damaged", why: "this Mac could not open it as a movie (damaged)" },
    {
      probe: "damaged",
      id: "windows" as const,
      why: "this PC could not open it as a movie (damaged)",
    },
  ])("refuse with “$why”", async ({ probe, id, why }) => {
    await expect(probeRecording("/a.mov", computer(probe, "", id))).rejects.toThrow(why);
  });

  test("a separate voice recording needs no picture", async () => {
    const sound = { ...PHONE, videoTracks: 0, audioChannels: null };
    expect(await probeSound("/a.wav", computer(sound))).toMatchObject({
      audio_channels: 2,
      assumed: ["audio channels"],
    });
    await expect(probeSound("/a.wav", computer({ ...sound, audioTracks: 0 }))).rejects.toThrow(
      "the recording has no sound",
    );
  });
});

describe("decoded sound", () => {
  /** The Mac's converters, as far as they are used, done by ffmpeg. */
  const apps: Pick<AppsArea, "tool"> = {
    async tool(name, args = []) {
      const [from = "", to = ""] = name === "avconvert" ? [args[1], args[5]] : args.slice(-2);
      const mix = args.includes("--mix") ? "-ac 2" : "";
      const how =
        name === "avconvert" ? "-vn -c:a aac -f mp4" : `-ar 16000 ${mix} -c:a pcm_s16le -f wav`;
      ffmpeg(`-i FILE ${how.replace("  ", " ")}`, from, to);
      return { stdout: "", stderr: "" };
    },
  };
  const video = { decode: async () => ({ ok: false, reason: "unsupported" }) as const };
  const mac = (tools: typeof apps) => ({ id: "mac", apps: tools, video }) as const;
  const record = (channels: number) => {
    ffmpeg(
      `-f lavfi -i sine=frequency=300:duration=1 -ac ${channels} -c:a pcm_s16le -f wav`,
      folder("rec.wav"),
    );
    return decodeSource(folder("rec.wav"), { platform: mac(apps), tmpDir: folder() });
  };

  test.each([
    { channels: 1, kept: 1 },
    { channels: 2, kept: 2 },
    { channels: 6, kept: 2 },
  ])(
    "of $channels channels keeps $kept, in a private file that goes with it",
    async ({ channels, kept }) => {
      const source = await record(channels);
      const [left] = readdirSync(folder()).filter((name) => name.startsWith("ot-listen"));
      expect(left).toMatch(/^ot-listen-[0-9a-f]{12}\.wav$/);
      expect(statSync(folder(left ?? "")).mode & 0o777).toBe(0o600);
      expect(source.channels).toBe(kept);
      expect(source.bytes / kept / 32_000).toBeCloseTo(1, 1);
      const loudest = new Int16Array(source.read(-4, 32_000).slice().buffer).reduce(
        (most, value) => Math.max(most, value),
        0,
      );
      expect(loudest).toBeGreaterThan(1000);
      expect(source.read(source.bytes + 5, 10)).toHaveLength(0);
      source.close();
      source.close();
      expect(readdirSync(folder())).toEqual(["rec.wav"]);
      expect(() => source.read(0, 2)).toThrow("the decoded audio was closed");
    },
  );

  test("leaves nothing behind when a converter fails", async () => {
    const failing = { tool: async () => Promise.reject(new Error("stopped")) };
    await expect(
      decodeChannels("/a.mov", { platform: mac(failing), tmpDir: folder() }),
    ).rejects.toThrow("stopped");
    expect(readdirSync(folder())).toEqual([]);
  });

  const samples = (...values: number[]) => new Uint8Array(Int16Array.from(values).buffer);
  test("is mixed so that a voice on one side stays", () => {
    expect(monoOf(samples(1, 2, -1, -2, 0, 900), 2)).toEqual(samples(2, -1, 450));
    const stereo = bufferSource(samples(1, 3, 5, 7, 9), 2);
    expect([stereo.bytes, monoSource(stereo).bytes]).toEqual([8, 4]);
    expect(monoSource(stereo).read(2, 2)).toEqual(samples(6));
  });

  test("is measured in windows", () => {
    const windows = [...audioWindows(new Uint8Array(130 * 64_000), 60, 2)];
    expect(windows.map(({ index, offset_s, wav }) => [index, offset_s, wav.length])).toEqual([
      [0, 0, 60 * 64_000 + 44],
      [1, 60, 60 * 64_000 + 44],
      [2, 120, 10 * 64_000 + 44],
    ]);
  });
});

test("a screen recording, which has new frames only while something moves, can be edited", async () => {
  const file = folder("Screen Recording.mov");
  const picture = "-f lavfi -i testsrc=size=320x180:rate=60:duration=10";
  const still = "-vf select=gte(mod(t\\,1)\\,0.3) -vsync vfr -video_track_timescale 600";
  ffmpeg(
    `${picture} -f lavfi -i sine=duration=10 ${still} -c:v libx264 -preset ultrafast -c:a aac FILE`,
    file,
  );
  expect(await probeRecording(file, { platform: mediaFramework })).toMatchObject({ fps: "60/1" });
});
