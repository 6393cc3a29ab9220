/*
 * Makes short movies and sound files with ffmpeg and checks what `probeMovie` reports about them
 * or why it refuses them. Most tests go through `probe`, which writes a file, reads it into
 * memory, may change its bytes and then serves them by offset and length. Cases that ffmpeg
 * doesn't produce as needed are built by hand: a shortened recording, a movie with added keys, a
 * cut colour description and plain text. The expected numbers follow from the sources below, so a
 * change to a source changes the results of several tests.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { box, Bytes } from "../mp4-write/bytes.ts";
import { avcColour } from "../mp4-read/colour-codes.ts";
import { probeMovie } from "./index.ts";

const folder = testFolder();
/**
 * 1.001 seconds at 30000/1001 frames a second make exactly 30 frames.
 */
const PICTURE = "-f lavfi -i testsrc2=s=320x180:r=30000/1001:d=1.001";
const SOUND = "-f lavfi -i sine=r=48000:d=1";
/**
 * With a timescale of 30000, one frame lasts exactly 1001 ticks, which is the `frameDuration`
 * expected below.
 */
const H264 = "-pix_fmt yuv420p -c:v libx264 -video_track_timescale 30000";

/**
 * `damage` gets the whole file and returns the bytes to probe. By default they stay as they are.
 */
async function probe(options: string, damage = (bytes: Uint8Array): Uint8Array => bytes) {
  const file = folder("media");
  ffmpeg(options, file);
  const bytes = damage(new Uint8Array(readFileSync(file)));
  // `slice` stops at the end of the bytes, so a read past the end comes back short instead of
  // failing.
  return probeMovie(async (at, length) => bytes.slice(at, at + length), bytes.length);
}

/**
 * The duration is a fraction of samples over rate: 48,000 samples at 48,000 make one second. The
 * count is a string.
 */
const sound = (samples: number, audioRate: number, audioChannels: number) => ({
  duration: [String(samples), audioRate, 1],
  tracks: 1,
  protected: false,
  audioTracks: 1,
  audioRate,
  audioChannels,
  videoTracks: 0,
});

// The sine source has one channel, so only the WAV case, with `-ac 2`, expects two.
test.each([
  { name: "WAV", coding: "-ac 2 -c:a pcm_s24le -f wav", is: sound(48_000, 48_000, 2) },
  { name: "AIFF", coding: "-ar 44100 -c:a pcm_s16be -f aiff", is: sound(44_100, 44_100, 1) },
  { name: "MP3", coding: "-ar 44100 -c:a libmp3lame -f mp3", is: sound(44_100, 44_100, 1) },
])("a $name file has sound alone", async ({ coding, is }) => {
  expect(await probe(`${SOUND} ${coding}`)).toEqual(is);
});

// ffmpeg writes both files without complaint. The refusal must come from the probe, and `why` need
// only be part of its message.
test.each([
  {
    name: "Apple Lossless",
    coding: "-c:a alac -f ipod",
    why: "a form this computer does not read",
  },
  { name: "a plain AAC stream", coding: "-c:a aac -f adts", why: "no movie index" },
])("a song in $name is refused before an edit is made with it", async ({ coding, why }) => {
  await expect(probe(`${SOUND} ${coding}`)).rejects.toThrow(why);
});

test("a recording in fragments is refused, and doesn't pass for its first second", async () => {
  // Key frames are at most ten frames apart and each one starts a new fragment, so the 30 frames
  // can't end up in a single one.
  const coding = `${H264} -g 10 -movflags frag_keyframe -f mp4`;
  await expect(probe(`${PICTURE} ${coding}`)).rejects.toThrow("a fragmented movie");
});

test("a cut recording is as long as what is left of it", async () => {
  // Keeps the 44 bytes of header and 10,000 samples of two bytes. The header still promises 48,000
  // samples, so the answer must come from the bytes that are left. `-bitexact` keeps extra
  // information out of the header, which would move the samples.
  const cut = (bytes: Uint8Array) => bytes.subarray(0, 44 + 10_000 * 2);
  const coding = `-c:a pcm_s16le -bitexact -f wav`;
  expect(await probe(`${SOUND} ${coding}`, cut)).toMatchObject({ duration: ["10000", 48_000, 1] });
});

test("a movie's picture and sound", async () => {
  const found = await probe(`${PICTURE} ${SOUND} ${H264} -c:a aac -ac 2 -f mp4`);
  // The picture lasts 1.001 seconds, longer than the sound, and sets the duration of 1001/1000.
  // The frame rate is 30000/1001, rounded.
  expect(found).toMatchObject({
    duration: ["1001", 1000, 1],
    tracks: 2,
    audioRate: 48_000,
    audioChannels: 2,
    videoTracks: 1,
    fps: 29.97003,
    frameDuration: ["1001", 30_000, 1],
    display: [320, 180],
    codec: "avc1",
    hdr: false,
  });
});

const TAGS = "-colorspace bt2020nc -color_primaries bt2020 -color_trc smpte2084";
// The second case switches off the colour box, so the answer can come from the H.264 stream alone.
// Its matrix differs from its primaries, which shows up any mix-up of the two.
test.each([
  {
    name: "is described by its file",
    options: `${PICTURE} ${TAGS} -pix_fmt yuv420p -c:v libx265 -x265-params log-level=none -f mp4`,
    is: { hdr: true, color: { transfer: "SMPTE_ST_2084_PQ", matrix: "ITU_R_2020", full: false } },
  },
  {
    name: "is described by its H.264 stream alone",
    options: `${PICTURE} ${H264} -movflags -write_colr -x264-params colorprim=bt709:transfer=bt709:colormatrix=smpte170m:fullrange=on -f mp4`,
    is: { hdr: false, color: { primaries: "ITU_R_709_2", matrix: "ITU_R_601_4", full: true } },
  },
])("a picture's colour $name", async ({ options, is }) => {
  expect(await probe(options)).toMatchObject(is);
});

test("an H.264 stream without a description, or cut short, has no colour", () => {
  expect(avcColour(new Uint8Array(8))).toBeNull();
  // A parameter set that ends one byte after its profile and level, so reading it runs out of data
  // before any colour.
  const set = [0x67, 100, 0, 30, 0xac];
  expect(avcColour(Uint8Array.of(1, 100, 0, 30, 255, 225, 0, set.length, ...set))).toBeNull();
});

/** Adds a list of keyed items to the index, which stands last in the file. */
function withKeys(movie: Uint8Array, items: Record<string, string>): Uint8Array {
  const text = new TextEncoder();
  const keys = new Bytes().u32(0).u32(Object.keys(items).length);
  const list = new Bytes();
  Object.entries(items).forEach(([key, value], at) => {
    keys.raw(box("mdta", text.encode(key)).bytes());
    const data = box("data", new Bytes().u32(1).u32(0), text.encode(value));
    // The type is the key's number counted from 1, in step with the order in which the keys were
    // written.
    list.raw(box(String.fromCharCode(0, 0, 0, at + 1), data).bytes());
  });
  const meta = box("meta", box("keys", keys), box("ilst", list)).bytes();
  const whole = new Uint8Array([...movie, ...meta]);
  // A box's length stands in the four bytes before its type.
  const moov = Buffer.from(whole.buffer).indexOf("moov") - 4;
  // The index grows to the end of the file and so takes in the appended box. Any box after the
  // index would be swallowed too.
  new DataView(whole.buffer).setUint32(moov, whole.length - moov);
  return whole;
}

test("what a phone wrote about the recording, and how it was held", async () => {
  const flat = folder("flat.mov");
  ffmpeg(`${PICTURE} ${H264} -f mov`, flat);
  const file = folder("turned.mov");
  ffmpeg("-i FILE -c copy -metadata:s:v rotate=270 -metadata date=2026-05-01 -f mov", flat, file);
  // The private key must not show up in the result, while the make is expected twice.
  const items = { "com.apple.quicktime.make": "Apple", "com.apple.quicktime.private": "no" };
  const bytes = withKeys(new Uint8Array(readFileSync(file)), items);
  const found = await probeMovie(async (at, length) => bytes.slice(at, at + length), bytes.length);
  // The turn maps 320 × 180 to x = -1 · 180 and y = 1 · 320. The sign in `display` tells the
  // direction.
  expect(found).toMatchObject({ width: 320, transform: [0, 1, -1, 0], display: [-180, 320] });
  // The software is left out of the comparison because ffmpeg writes its own name and version
  // there.
  expect(found.meta?.filter(([name]) => name !== "common.software")).toEqual([
    ["com.apple.quicktime.make", "Apple"],
    ["common.creationDate", "2026-05-01"],
    ["common.make", "Apple"],
  ]);
});

test("a file of another kind is refused with a reason", async () => {
  const read = async (at: number, length: number) =>
    new TextEncoder().encode("not a movie at all, only some text").slice(at, at + length);
  // 34 is the length of the text in bytes. Which of the two reasons is given doesn't matter here.
  await expect(probeMovie(read, 34)).rejects.toThrow(/box|index/);
});
