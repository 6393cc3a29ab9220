/*
 * Checks the box readers against small movies built in memory, from the read limits and box
 * headers up to sample entries, samples, timecode and frame rates. Most tests pass a built file
 * through `read` to readMovie, then hand the same reader and the resulting track or movie to a
 * sample or timecode function. The header tests call boxesIn directly on an uncapped buffer.
 * Damaged input has two outcomes: boxesIn throws, while readMovie notes the problem and keeps what
 * it can.
 */
import { expect, test } from "vitest";
import { box, type BoxTrack, movieFile, u32 } from "#dev/test-kit/video/movie-boxes.ts";
import { boxesIn } from "./box-list.ts";
import {
  bufferReader,
  cappedReader,
  readClipXmlBox,
  readMovie,
  readTrackSampleAt,
  readTrackSamples,
  timecodeStart,
} from "./index.ts";
import { rateSegments } from "./rate-stretches.ts";
import { avcBits } from "./sample-entry.ts";

/**
 * Each call starts a new budget with the default caps.
 */
const read = (file: Buffer) => cappedReader(bufferReader(file));

test("holds reads to the caps, and a refused read costs nothing", () => {
  const reader = cappedReader(bufferReader(Buffer.alloc(100)), { read: 40, total: 60 });
  expect(() => reader.read(0, 41)).toThrow("a read of 41 bytes is over the 40-byte cap");
  // Only 20 bytes are left from 80, and the request is trimmed to them before it is held to the
  // 40-byte cap.
  expect(reader.read(80, 50)).toHaveLength(20);
  expect(reader.read(100, 50)).toHaveLength(0);
  expect(() => reader.read(-1, 5)).toThrow("a read outside the file");
  reader.read(0, 30);
  // 20, 0 and 30 bytes are spent by now. Eleven more would make 61, while the ten below land
  // exactly on the total.
  expect(() => reader.read(0, 11)).toThrow("reading past the 60-byte budget for one file");
  expect(reader.read(0, 10)).toHaveLength(10);
  // The four granted reads took 20, 0, 30 and 10 bytes; the read at the end of the file counts
  // although it is empty.
  expect(reader.stats).toEqual({ reads: 4, bytes: 60, largest: 30 });
});

/**
 * A size of 1 says that the real one follows the type in 64 bits. Here it is 20: a header of 16
 * bytes and 4 of contents.
 */
const LARGE = Buffer.concat([u32(1), Buffer.from("mdat"), u32(0, 20), Buffer.alloc(4)]);

// A size of 0 runs to the end of the file only with `top` and a type that is not zero; otherwise
// it ends the list. Seven stray bytes are too few for a header, so the loop stops before them.
test.each([
  {
    name: "a last box without a size",
    file: [box("free"), u32(0), "mdat", "abc"],
    top: true,
    types: ["free", "mdat"],
  },
  {
    name: "zeros after the last box",
    file: [box("free"), u32(0, 0, 0)],
    top: true,
    types: ["free"],
  },
  {
    name: "the end mark of user data",
    file: [box("free"), u32(0), "abcd"],
    top: false,
    types: ["free"],
  },
  { name: "stray bytes", file: [box("free"), "1234567"], top: true, types: ["free"] },
  { name: "a 64-bit size", file: [LARGE, box("free")], top: true, types: ["mdat", "free"] },
])("lists boxes up to $name", ({ file, top, types }) => {
  const bytes = Buffer.concat(file.map((part) => Buffer.from(part)));
  expect(boxesIn(bufferReader(bytes), 0, bytes.length, top).map(({ type }) => type)).toEqual(types);
});

// In a file of 8 bytes, a size of 9 passes the end and a size of 7 stops inside the header. The
// high word 0x00200000 makes 2 to the power of 53, one more than the largest safe integer.
test.each([
  [[u32(9), "free"], "the box 'free' at 0 has a size (9) that does not fit"],
  [[u32(7), "free"], "the box 'free' at 0 has a size (7) that does not fit"],
  [[u32(8, 3)], "the box at 0 has no readable type"],
  [[u32(1), "mdat", u32(0x0020_0000, 0)], "a box at 0 claims an impossible size"],
  [[u32(1), "mdat"], "a large box at 0 is cut short"],
])("refuses a malformed box: %#", (file, message) => {
  const bytes = Buffer.concat(file.map((part) => Buffer.from(part)));
  expect(() => boxesIn(bufferReader(bytes), 0, bytes.length)).toThrow(message);
});

/**
 * The children follow a header of 8 bytes and 78 fixed ones, so the first starts at 86, the offset
 * that the damaged 'colr' below is reported at.
 */
function pictureEntry(...children: Buffer[]): Buffer {
  const fixed = Buffer.alloc(78);
  fixed.writeUInt16BE(1920, 24);
  fixed.writeUInt16BE(1080, 26);
  return box("hvc1", fixed, ...children);
}

test("a damaged part costs only itself", () => {
  // Claims 99 bytes but has only its header of 8.
  const broken = Buffer.concat([u32(99), Buffer.from("colr")]);
  const movie = readMovie(
    read(
      movieFile({
        tracks: [
          { handler: "vide", entry: pictureEntry(broken) },
          { handler: "soun", extra: broken },
          { handler: "meta" },
        ],
        udta: [broken],
      }),
    ),
  );
  // The sound track is dropped for its damaged box, while the picture track loses only the bad
  // child of its entry.
  expect(movie.tracks.map(({ handler }) => handler)).toEqual(["vide", "meta"]);
  expect(movie.tracks[0]?.entry).toMatchObject({ format: "hvc1", width: 1920, height: 1080 });
  // Tracks are numbered from 1 in these messages, so "track 2" is the sound track.
  expect(movie.problems).toEqual([
    "the 'hvc1' entry: the box 'colr' at 86 has a size (99) that does not fit",
    expect.stringMatching(/^track 2: the box 'colr' at \d+ has a size \(99\) that does not fit$/),
    expect.stringMatching(/^user data: the box 'colr'/),
  ]);
});

test("reads colour, depth and protection from a picture's entry", () => {
  const hvcC = Buffer.alloc(23);
  hvcC.writeUInt8(0xfa, 17);
  // After "nclx" come three 16-bit numbers, 9, 16 and 9, and a byte whose top bit means full
  // range.
  const colr = box("colr", "nclx", Buffer.from([0, 9, 0, 16, 0, 9, 0x80]));
  const entry = pictureEntry(box("hvcC", hvcC), colr, box("sinf"), box("dvvC"));
  const { tracks } = readMovie(read(movieFile({ tracks: [{ handler: "vide", entry }] })));
  expect(tracks[0]?.entry).toMatchObject({
    bits: 10,
    protected: true,
    dolby_vision: true,
    colr: { kind: "nclx", primaries: 9, transfer: 16, matrix: 9, full_range: true },
  });
});

// The last case ends inside a length, and the answer is null instead of a guessed depth.
test.each([
  {
    name: "a 10-bit profile",
    avcC: [1, 110, 0, 40, 255, 0xe1, 0, 1, 7, 1, 0, 1, 8, 0xfd, 0xfa, 0xf8],
    bits: 10,
  },
  { name: "an 8-bit profile without more", avcC: [1, 66, 0, 40, 255, 0xe1, 0, 1, 7], bits: 8 },
  { name: "a cut length", avcC: [1, 66, 0, 40, 255, 0xe1, 0], bits: null },
])("the bit depth of $name", ({ avcC, bits }) => {
  expect(avcBits(Buffer.from(avcC))).toBe(bits);
});

test.each(["iso", "quicktime"])("finds the camera's XML in a meta box of the %s kind", (kind) => {
  // With a version in front, the four bytes where metaChildren looks for a type hold a child's
  // size instead. They are not printable, so it skips the version.
  const version = kind === "iso" ? u32(0) : "";
  const xml = box("xml ", u32(0), "<NonRealTimeMeta/>");
  const file = movieFile({ meta: [box("meta", version, box("hdlr", u32(0)), xml)] });
  expect(readClipXmlBox(read(file), readMovie(read(file)))).toBe("<NonRealTimeMeta/>");
});

// ---- Samples

const telemetry: BoxTrack = {
  handler: "meta",
  stts: [
    [2, 1000],
    [2, 500],
  ],
  samples: ["first", "second", "third", "last"].map((text) => Buffer.from(text)),
};

test("reads a track's samples with their times", () => {
  const reader = read(movieFile({ tracks: [telemetry] }));
  const [track] = readMovie(reader).tracks;
  if (!track) throw new Error("no track");
  const first = { at_s: 0, dur_s: 1, bytes: Buffer.from("first") };
  const last = { at_s: 2.5, dur_s: 0.5, bytes: Buffer.from("last") };
  expect(readTrackSamples(reader, track)).toMatchObject([first, {}, { at_s: 2 }, last]);
  // The durations add up to 3 s, and that very moment still gives the last sample. A later time
  // gives null.
  expect(readTrackSampleAt(reader, track, 3)).toEqual(last);
  expect(readTrackSampleAt(reader, track, 4)).toBeNull();
});

test("takes no single sample from a track with several in a chunk", () => {
  const file = movieFile({ tracks: [telemetry] });
  // Skips the type, then 12 bytes for the version, the entry count and the first chunk's number.
  const samplesPerChunk = file.indexOf("stsc") + 4 + 12;
  file.writeUInt32BE(2, samplesPerChunk);
  const reader = read(file);
  const [track] = readMovie(reader).tracks;
  // A missing track would give undefined here and fail the test, not pass as null.
  expect(track && readTrackSampleAt(reader, track, 1)).toBeNull();
});

const timecodeTrack = (flags: number): BoxTrack => ({
  handler: "tmcd",
  entry: box("tmcd", u32(0, 0, 0, flags, 30_000, 1001), Buffer.alloc(2)),
  samples: [u32(107_892)],
});

// Flags of 9 keep the drop-frame bit and add 8, which turns the same sample into a counter without
// a start.
test.each([
  {
    name: "a drop-frame start",
    flags: 1,
    start: { start_frame: 107_892, num: 30_000, den: 1001, drop: true },
  },
  { name: "no start of a counter", flags: 9, start: null },
])("reads $name", ({ flags, start }) => {
  const reader = read(movieFile({ tracks: [timecodeTrack(flags)] }));
  expect(timecodeStart(reader, readMovie(reader))).toEqual(start);
});

// ---- Frame rates

test.each([
  { name: "a constant rate", scale: 24_000, entries: [[1000, 1001]], fps: [23.976] },
  {
    name: "frames of uneven length",
    scale: 600,
    entries: Array.from({ length: 40 }, (_, i) => [9, 25 + (i % 2)]),
    fps: [23.53],
  },
  {
    name: "two rates",
    scale: 600,
    entries: [
      [300, 20],
      [240, 25],
    ],
    fps: [30, 24],
  },
  {
    name: "a short change between them",
    scale: 600,
    entries: [
      [300, 20],
      [20, 24],
      [240, 25],
    ],
    fps: [30, 24.071],
  },
  {
    name: "entries without length",
    scale: 600,
    entries: [
      [0, 20],
      [300, 20],
      [5, 0],
    ],
    fps: [30],
  },
])("measures $name", ({ entries, scale, fps }) => {
  const runs = entries.map(([count = 0, delta = 0]) => [count, delta] as const);
  const stretches = rateSegments(runs, scale);
  // In the case with a short change, its 20 frames join the 240 after them: 260 frames in 10.8 s
  // are about 24.07 a second.
  expect(stretches.map((stretch) => Number(stretch.fps.toFixed(3)))).toEqual(
    fps.map((rate) => expect.closeTo(rate, 2)),
  );
  expect(stretches[0]?.from_s).toBe(0);
  // The stretches must cover the whole track. For two rates, 300 × 20 + 240 × 25 is 12,000 ticks,
  // or 20 s at 600 a second. Entries with a zero count or duration add nothing.
  const ticks = runs.reduce((sum, [count, delta]) => sum + count * delta, 0);
  expect(stretches.at(-1)?.to_s).toBeCloseTo(ticks / scale, 5);
});
