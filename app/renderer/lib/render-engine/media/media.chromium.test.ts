import { describe, expect, test } from "vitest";
import { commands } from "vitest/browser";
import { type MediaFiles, openMedia } from "./index.ts";

const RATE = { num: 30, den: 1 };

async function open(
  options: string,
  kind: "video" | "audio" | "image" = "audio",
  damage = (_bytes: Uint8Array) => {},
) {
  const url = await commands.makeMedia(options);
  const bytes = new Uint8Array(await (await fetch(url)).arrayBuffer());
  damage(bytes);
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

/** Each picture's brightness is its number, and B-frames put the samples out of order. */
const NUMBERED = "-f lavfi -i nullsrc=s=64x48:r=30:d=3,geq=lum=20+2*N:cb=128:cr=128";
const H264 = "-pix_fmt yuv420p -c:v libx264 -qp 1 -bf 3 -g 30 -f mp4";

async function numberOf(frame: VideoFrame): Promise<number> {
  const bytes = new Uint8Array(frame.allocationSize());
  const [luma] = await frame.copyTo(bytes);
  return Math.round((bytes[(luma?.offset ?? 0) + 20]! - 20) / 2);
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
