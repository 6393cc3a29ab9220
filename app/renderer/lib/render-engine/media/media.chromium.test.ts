import { describe, expect, test } from "vitest";
import { commands } from "vitest/browser";
import { asCurrentCamera, asDoubledRate } from "#dev/test-kit/video/recording-forms.ts";
import { type MediaFiles, openMedia } from "./index.ts";

const RATE = { num: 30, den: 1 };

/** Makes a file with ffmpeg's options, changes its bytes, and opens it. */
async function open(
  options: string,
  kind: "video" | "audio" | "image" = "audio",
  change = (_bytes: Uint8Array) => {},
) {
  const url = await commands.makeMedia(options);
  const bytes = new Uint8Array(await (await fetch(url)).arrayBuffer());
  change(bytes);
  const files: MediaFiles = {
    stat: async () => ({ exists: true, isFile: true, size: bytes.length }),
    read: async (_id, offset, length) => bytes.slice(offset, offset + length),
  };
  return openMedia(files, { id: "m1", kind }, RATE);
}

/** Clicks at 0.25, 1.25, 2.25 s … over a quiet tone. */
const CLICKS = "aevalsrc=0.9*between(mod(t\\,1)\\,0.25\\,0.2502)+0.05*sin(2*PI*330*t):d=4";

async function clicksIn(media: Awaited<ReturnType<typeof open>>): Promise<number[]> {
  const sound = await media.audio!.read(0, 4 * 48_000);
  return [0, 1, 2, 3].map((second) => {
    const part = sound.subarray(second * 96_000, (second + 1) * 96_000).map(Math.abs);
    return part.indexOf(Math.max(...part.subarray(0, 50_000))) / 96_000 + second;
  });
}

describe("sound is heard in its place", () => {
  test.each([
    { name: "WAV", coding: "-c:a pcm_s24le -f wav", rate: 48_000 },
    { name: "MP3", coding: "-c:a libmp3lame -b:a 128k -f mp3", rate: 44_100 },
    { name: "MP3 at a low bitrate", coding: "-ac 1 -c:a libmp3lame -b:a 40k -f mp3", rate: 48_000 },
    { name: "AAC", coding: "-c:a aac -f mp4", rate: 48_000 },
    { name: "AAC at another rate", coding: "-c:a aac -f mov", rate: 44_100 },
    { name: "PCM in a movie", coding: "-c:a pcm_s16be -f mov", rate: 44_100 },
  ])("$name", async ({ coding, rate }) => {
    const media = await open(`-f lavfi -i ${CLICKS}:s=${rate} ${coding}`);
    expect(Math.abs(media.frames - 120)).toBeLessThanOrEqual(1);
    for (const [second, at] of (await clicksIn(media)).entries()) {
      expect(Math.abs(at - second - 0.25)).toBeLessThan(1 / 1000);
    }
  });
});

test.each(["-c:a aac -f mp4", "-c:a pcm_s16le -f wav"])(
  "the centre of surround sound is heard on both sides: %s",
  async (coding) => {
    const tone = "-f lavfi -i sine=frequency=400:sample_rate=48000:duration=1";
    const media = await open(`${tone} -af volume=4,pan=5.1|FC=c0|BL=0.5*c0 ${coding}`);
    const sound = await media.audio!.read(12_000, 24_000);
    const level = (side: number) => Math.max(...sound.filter((_, at) => at % 2 === side));
    expect(level(0)).toBeCloseTo(0.75 * Math.SQRT1_2, 1);
    expect(level(1)).toBeCloseTo(0.5 * Math.SQRT1_2, 1);
  },
);

test("an MP3 whose frames need many frames before them plays without gaps", async () => {
  const tone = "-f lavfi -i sine=frequency=1000:sample_rate=48000:duration=6";
  const media = await open(`${tone} -af volume=4 -ac 1 -c:a libmp3lame -b:a 32k -f mp3`);
  const sound = await media.audio!.read(0, 6 * 48_000);
  const levels = Array.from({ length: 1150 }, (_, at) =>
    Math.max(...sound.subarray(at * 480 + 9600, at * 480 + 10_080)),
  );
  expect(Math.min(...levels) / Math.max(...levels)).toBeGreaterThan(0.9);
});

const sine = (pitch: number, rate: number, seconds: number) =>
  `-f lavfi -i sine=frequency=${pitch}:sample_rate=${rate}:duration=${seconds} -af volume=4`;

test.each([
  { name: "AAC", change: () => {} },
  { name: "HE-AAC, as in many downloads", change: asDoubledRate },
])("a song plays at its own pitch: $name", async ({ change }) => {
  const song = `${sine(500, 22_050, 4)} -ac 2 -c:a aac -b:a 64k -f mp4`;
  const media = await open(song, "audio", change);
  expect(media.frames).toBe(120);
  const sound = await media.audio!.read(48_000, 48_000);
  const left = sound.filter((_, sample) => sample % 2 === 0);
  const turns = left.filter((level, sample) => level > 0 !== (left[sample - 1] ?? level) > 0);
  expect(Math.abs(turns.length / 2 - 500)).toBeLessThan(3);
});

test("the uncompressed sound of current cameras is heard", async () => {
  const sound = `${sine(500, 48_000, 1)} -ac 2 -c:a pcm_s24be -f mov`;
  const [older, current] = [await open(sound), await open(sound, "audio", asCurrentCamera)];
  const heard = await older.audio!.read(0, 24_000);
  expect(Math.max(...heard)).toBeGreaterThan(0.3);
  expect(await current.audio!.read(0, 24_000)).toEqual(heard);
});

test("a recording that was turned from MKV into MP4 sounds without clicks", async () => {
  const [pitch, seconds] = [997, 6];
  // When ffmpeg or a recorder does this, the second piece of sound is 8 samples short.
  const copied = "-bsf:a setts=ts=TS-8*gte(N\\,2)";
  const media = await open(`${sine(pitch, 48_000, seconds)} -c:a aac -b:a 192k ${copied} -f mp4`);
  const sound = await media.audio!.read(0, seconds * 48_000);
  // Each sample of a steady tone follows from the two before it.
  const follows = 2 * Math.cos((2 * Math.PI * pitch) / 48_000);
  const clicks: number[] = [];
  for (let at = 24_000; at < (seconds - 0.5) * 48_000; at++) {
    const [before, here, after] = [at - 1, at, at + 1].map((frame) => sound[frame * 2]!);
    if (Math.abs(after! - follows * here! + before!) < 0.02) continue;
    clicks.push(Math.round((at / 48_000) * 100) / 100);
    at += 100;
  }
  expect(clicks).toEqual([]);
});

/** Each picture's brightness is its number, and B-frames put the samples out of order. */
const NUMBERED = "-f lavfi -i nullsrc=s=64x48:r=30:d=3,geq=lum=20+2*N:cb=128:cr=128";
const H264 = "-pix_fmt yuv420p -c:v libx264 -qp 1 -bf 3 -g 30 -f mp4";

async function numberOf(frame: VideoFrame): Promise<number> {
  const bytes = new Uint8Array(frame.allocationSize());
  const [{ offset, stride } = { offset: 0, stride: 0 }] = await frame.copyTo(bytes);
  const upperHalf = bytes.subarray(offset, offset + (stride * frame.displayHeight) / 2);
  const mean = upperHalf.reduce((sum, light) => sum + light, 0) / upperHalf.length;
  return Math.round((mean - 20) / 2);
}

test("a recording gives the picture that shows at any time", async () => {
  const media = await open(`${NUMBERED} ${H264}`, "video");
  expect(media).toMatchObject({ frames: 90, audio: null });
  const [picture, other] = [media.openPicture!(), media.openPicture!()];
  expect(picture).toMatchObject({ size: [64, 48], rotation: 0 });
  const kept = await other.frameAt(1);
  const seen: number[] = [];
  const wanted = [-1, 0, 1, 2, 2, 3, 17, 65, 66, 64, 12, 89, 120, 88];
  for (const number of wanted)
    seen.push(await numberOf(await picture.frameAt((number + 0.5) / 30)));
  expect(seen).toEqual([0, 0, 1, 2, 2, 3, 17, 65, 66, 64, 12, 89, 89, 88]);
  expect(await picture.frameAt(88.9 / 30)).toBe(await picture.frameAt(88.1 / 30));
  expect(await numberOf(kept)).toBe(30);
  picture.close();
  other.close();
});

test("a cut can begin just before a key picture of a camera's recording", async () => {
  const filmed = `${NUMBERED},noise=alls=12:allf=t -pix_fmt yuv420p -c:v libx264 -crf 18`;
  // The pictures shown just before a key picture are coded after it, and need the one before it, too.
  const groups = "-bf 3 -g 15 -x264-params open-gop=1:scenecut=0:b-adapt=0";
  const media = await open(`${filmed} ${groups} -f mp4`, "video");
  const seen: unknown[] = [];
  const wanted = [42, 43, 44, 45, 46, 72, 73, 74];
  for (const number of wanted) {
    const picture = media.openPicture!(); // as after a cut
    const frame = await picture.frameAt((number + 0.5) / 30).catch((error: Error) => error.message);
    seen.push(typeof frame === "string" ? frame : await numberOf(frame));
    picture.close();
  }
  expect(seen).toEqual(wanted);
});

// Screen recorders and converters often name a recording's matrix and range, and nothing else.
test.each([
  { range: "pc", matrix: "bt709" },
  { range: "pc", matrix: "smpte170m" },
  { range: "tv", matrix: "smpte170m" },
])("a recording keeps the colours that it names: $matrix $range", async ({ range, matrix }) => {
  const tags = `-pix_fmt yuv420p -colorspace ${matrix} -color_range ${range}`;
  const red = `-f lavfi -i color=red:s=64x48:r=30:d=1 ${tags} -c:v libx264 -f mp4`;
  const picture = (await open(red, "video")).openPicture!();
  const { colorSpace } = await picture.frameAt(0);
  expect(colorSpace.toJSON()).toMatchObject({ matrix, fullRange: range === "pc" });
  picture.close();
});

test("a picture that can't be decoded says so, and costs only itself", async () => {
  const unknown = await open(`${NUMBERED} -c:v mpeg4 -f mp4`, "video");
  expect(() => unknown.openPicture!()).toThrow(
    "the picture is in a form this computer does not decode",
  );
  const damaged = await open(`${NUMBERED} ${H264}`, "video", (bytes) => bytes.fill(0x5a, 60, 900));
  const picture = damaged.openPicture!();
  await expect(picture.frameAt(0)).rejects.toMatchObject({
    code: "media_unreadable",
    media: "m1",
    message: "the picture would not decode",
  });
  expect(await numberOf(await picture.frameAt(45.5 / 30))).toBe(45);
  picture.close();
});

test("a still picture is decoded once, and has no sound", async () => {
  const media = await open("-f lavfi -i color=red:s=20x10 -frames:v 1 -c:v png -f image2", "image");
  expect([media.still?.width, media.still?.height, media.audio]).toEqual([20, 10, null]);
});
