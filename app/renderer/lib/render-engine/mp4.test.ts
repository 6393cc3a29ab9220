/*
 * Checks that movies built by the writer can be read back by the reader in this folder and by
 * ffmpeg. A short source movie is encoded once before the tests, and `remux` copies its samples
 * into a new container without encoding them again, so pictures, times and keys can be compared
 * one by one. The other tests assemble bytes in memory: small movies from the writer, or
 * hand-built boxes that the reader must accept or refuse. The source and the copies share one
 * temporary folder, which is removed at the end.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { decodedFrames, ffmpeg, ffprobe } from "#dev/test-kit/video/ffmpeg.ts";
import {
  type Movie,
  presentationOrder,
  readMovie,
  sampleAt,
  type Track,
} from "./mp4-read/index.ts";
import { Bytes, box, fullBox } from "./mp4-write/bytes.ts";
import { createMp4Writer, type Mp4Options } from "./mp4-write/index.ts";
import { timing } from "./mp4-write/timing.ts";

const folder = mkdtempSync(join(tmpdir(), "ottervale-mp4-"));
const source = join(folder, "source.mp4");
afterAll(() => rmSync(folder, { recursive: true, force: true }));

beforeAll(() => {
  // The rate makes one picture last exactly 1001 ticks of 1/30000 s, the numbers that `remux`
  // passes on. Two seconds at 29.97 pictures a second give the 60 or so pictures that the tests
  // count on.
  const picture = "-f lavfi -i testsrc2=size=160x90:rate=30000/1001:duration=2";
  const sound = "-f lavfi -i sine=frequency=440:sample_rate=48000:duration=2";
  const colour = "-colorspace bt709 -color_primaries bt709 -color_trc bt709";
  // B-frames (`-bf 3`) make decode order differ from display order, so the copy exercises
  // reordering. A key frame at least every 20 pictures gives both true and false `key` values to
  // compare.
  const coding = "-c:v libx264 -bf 3 -g 20 -pix_fmt yuv420p -c:a aac -shortest";
  ffmpeg(`${picture} ${sound} ${colour} ${coding}`, source);
});

/**
 * Stands in for reading a file. `subarray` clamps at the end, so a read past the last byte gives a
 * shorter piece and does not throw.
 */
const read = (bytes: Uint8Array) => async (offset: number, length: number) =>
  bytes.subarray(offset, offset + length);
const readBytes = (bytes: Uint8Array): Promise<Movie> => readMovie(read(bytes), bytes.length);

function trackOf({ tracks }: Movie, kind: Track["kind"]): Track {
  const track = tracks.find((it) => it.kind === kind);
  if (!track) throw new Error(`the movie has no ${kind} track`);
  return track;
}

/** Writes the samples of one movie into a new one. */
async function remux(container: "mp4" | "mov", more: Partial<Mp4Options> = {}) {
  const bytes = readFileSync(source);
  const movie = await readBytes(bytes);
  const [video, audio] = [trackOf(movie, "video"), trackOf(movie, "audio")];
  const payload: Uint8Array[] = [];
  const writer = createMp4Writer({
    container,
    video: {
      codec: "avc1",
      width: 160,
      height: 90,
      timescale: 30_000,
      config: video.config ?? new Uint8Array(),
    },
    audio: {
      sampleRate: 48_000,
      channels: 1,
      kbps: 69,
      priming: 1024,
      config: audio.config ?? new Uint8Array(),
    },
    // The payload stays apart from the index, because the writer hands over samples as they come
    // and returns the index only from `finish`.
    writePayload: (piece) => payload.push(piece),
    ...more,
  });
  const data = ({ offset, size }: { offset: number; size: number }) =>
    bytes.subarray(offset, offset + size);
  let sound = 0;
  for (const picture of video.samples) {
    // The reader gives seconds, so the time is turned back into whole ticks. Rounding removes the
    // floating-point error: 1001 / 30000 s becomes 1001 again.
    const pts = Math.round(picture.time * 30_000);
    writer.addVideo({ data: data(picture), pts, duration: 1001, key: picture.key });
    // Two sound frames go with each picture. Sound has about 47 frames a second and pictures about
    // 30, so the sound runs out first and the later slices are empty. With one frame for each
    // picture, the end of the sound would be lost.
    for (const frame of audio.samples.slice(sound, sound + 2))
      writer.addAudio({ data: data(frame), duration: 1024 });
    sound += 2;
  }
  const file = join(folder, `made.${container}`);
  // The index must come first in the file, ahead of the pieces in the order they were written, or
  // the sample offsets would point to the wrong bytes. `finish` also runs before `payload` is
  // spread, so a piece written during that call is still included.
  writeFileSync(file, Buffer.concat([writer.finish(), ...payload]));
  return { file, made: await readBytes(readFileSync(file)), movie };
}

test.each(["mp4", "mov"] as const)(
  "an outside decoder finds every picture and sound of an %s",
  async (container) => {
    // Starts are in the video's ticks: 30030 / 30000 is 1.001 s. The first chapter is given at
    // 5000 but is expected at 0, so the chapters cover the movie from its beginning.
    const chapters = [
      { start: 5000, name: "Casting off" },
      { start: 30_030, name: "Öresund" },
    ];
    const { file, made, movie } = await remux(container, { chapters });
    for (const stream of ["v", "a"] as const) {
      const frames = decodedFrames(file, stream);
      expect(frames.length).toBeGreaterThan(50);
      // Only the last comma-separated field of each line is compared with the source, so
      // differences in the earlier fields do not fail the test.
      expect(frames.map((line) => line.split(",").at(-1))).toEqual(
        decodedFrames(source, stream).map((line) => line.split(",").at(-1)),
      );
    }
    const probed = ffprobe(file);
    expect(probed.streams[0]).toMatchObject({
      r_frame_rate: "30000/1001",
      color_space: "bt709",
      start_time: "0.000000",
    });
    expect(
      probed.chapters.map(({ start_time, tags }) => [Number(start_time), tags?.title]),
    ).toEqual([
      [0, "Casting off"],
      [1.001, "Öresund"],
    ]);

    const [before, after] = [trackOf(movie, "video"), trackOf(made, "video")];
    // Four decimals are 0.1 ms, far finer than a picture of 33 ms, yet coarse enough to hide
    // floating-point noise.
    expect(after.samples.map(({ time }) => time.toFixed(4))).toEqual(
      before.samples.map(({ time }) => time.toFixed(4)),
    );
    expect(after.samples.map(({ key }) => key)).toEqual(before.samples.map(({ key }) => key));
    // Hexadecimal 64 is the High profile of H.264, and `mp4a.40.2` is AAC-LC. Both can match only
    // if the decoder configuration survived the copy.
    expect(after.codec).toMatch(/^avc1\.64/);
    expect(trackOf(made, "audio").codec).toBe("mp4a.40.2");
    // Only a picture and a sound track are passed in; the third is the one that holds the
    // chapters.
    expect(made).toMatchObject({
      trackCount: 3,
      fragmented: false,
      movieScale: container === "mov" ? 600 : 1000,
    });
  },
);

describe("the writer", () => {
  const open = (more: Partial<Mp4Options> = {}) =>
    createMp4Writer({
      container: "mp4",
      video: { codec: "avc1", width: 16, height: 16, timescale: 25, config: new Uint8Array(7) },
      writePayload: () => {},
      ...more,
    });
  const picture = { data: new Uint8Array(10), pts: 40, duration: 1, key: true };

  test("begins with the first picture, whatever its time", async () => {
    const writer = open();
    // Decode order differs from display order here, and the earliest time is 40. The times read
    // back are 0, 3, 1, 2: each one less 40, still in decode order.
    for (const pts of [40, 43, 41, 42]) writer.addVideo({ ...picture, pts });
    // `open` drops the payload, so 40 zero bytes take the place of four pictures of 10 bytes.
    const { samples } = trackOf(
      await readBytes(Buffer.concat([writer.finish(), new Uint8Array(40)])),
      "video",
    );
    expect(samples.map(({ time }) => Math.round(time * 25))).toEqual([0, 3, 1, 2]);
  });

  test("a long run of sound is split into chunks", async () => {
    const sound = {
      sampleRate: 48_000,
      channels: 2,
      kbps: 128,
      config: Uint8Array.of(0x11, 0x90),
      presented: 100_000,
      priming: 2112,
    };
    const writer = open({ audio: sound });
    writer.addVideo(picture);
    for (let count = 0; count < 1500; count++)
      writer.addAudio({ data: Uint8Array.of(1), duration: 1024 });
    const audio = trackOf(await readBytes(writer.finish()), "audio");
    // Samples of one byte each must lie end to end across the chunk borders, so the last of 1500
    // stands 1499 bytes after the first.
    expect(audio.samples.at(-1)?.offset).toBe((audio.samples[0]?.offset ?? 0) + 1499);
    // 100,000 samples at 48 kHz are 2083.3 ms, which is 2083 in the movie's scale of 1000. The
    // 2112 priming samples come before time zero, hence the negative start.
    expect(audio).toMatchObject({ editEnd: 2083, assumedDelay: 0, start_s: -2112 / 48_000 });
  });

  test("refuses what has no place in the movie", () => {
    const writer = open();
    expect(() => writer.addAudio({ data: new Uint8Array(1), duration: 1 })).toThrow(
      "this movie has no sound",
    );
    // The order matters: a `finish` that fails for want of a picture still closes the writer, and
    // the next line depends on that.
    expect(() => writer.finish()).toThrow("the movie has no picture");
    expect(() => writer.addVideo(picture)).toThrow("the movie is finished");
  });

  test("decode times never run ahead of the picture", () => {
    // Sorted, the times are 0, 1, 2, 3. The third sample is shown at 1 but would be decoded at 2,
    // so all decode times move back by 1 to -1, 0, 1, 2. The offsets are then 0+1, 3-0, 1-1 and
    // 2-2.
    expect(timing([0, 3, 1, 2], 1)).toEqual({
      decodeDurations: [1, 1, 1, 1],
      offsets: [1, 3, 0, 0],
      shift: 1,
      isReordered: true,
    });
    // Times already in order need no shift, though they start at 7. The last duration cannot be
    // derived from a next sample, so it is the one passed in.
    expect(timing([7, 8, 9], 2)).toMatchObject({ decodeDurations: [1, 1, 2], isReordered: false });
  });
});

describe("the reader", () => {
  const free = box("free").bytes();
  const join2 = (...parts: { bytes(): Uint8Array }[]) =>
    Buffer.concat(parts.map((part) => part.bytes()));

  // A box header takes 8 bytes, so a size of 7 is impossible. The last two rows both claim more
  // bytes than the file has, but the larger claim must be refused for its size, not as cut short.
  test.each([
    { bytes: Buffer.concat(Array.from({ length: 4097 }, () => free)), why: "too many boxes" },
    { bytes: join2(box("ftyp"), box("mdat")), why: "no movie index" },
    { bytes: join2(box("ftyp"), box("moof"), box("mdat")), why: "a fragmented movie" },
    { bytes: join2(new Bytes().u32(7).ascii("free")), why: "a box with no size" },
    { bytes: join2(new Bytes().u32(900).ascii("moov")), why: "the index is cut short" },
    { bytes: join2(new Bytes().u32(0x2000_0000).ascii("moov")), why: "the index is too large" },
  ])("refuses a file: $why", async ({ bytes, why }) => {
    await expect(readBytes(bytes)).rejects.toMatchObject({
      code: "media_unreadable",
      message: why,
    });
  });

  test("a PCM track is read by chunk, after its leading empty edit", async () => {
    // A sound entry as QuickTime lays it out: 16 bytes skipped here, then two channels of 16 bits,
    // then the rate as 16.16 fixed point.
    const entry = new Bytes()
      .zeros(16)
      .u16(2, 16, 0, 0)
      .u32(48_000 * 0x1_0000);
    // Holds two edits: 500 units of nothing (media time -1), then 1000 units from the start of the
    // media. `count` is only what the table claims, so 3 promises an entry that does not fit in
    // the box.
    const elst = (count: number) =>
      fullBox("elst", 0, new Bytes().u32(count, 500).i32(-1).u16(1, 0).u32(1000, 0).u16(1, 0));
    const movie = (edits: number) =>
      box(
        "moov",
        box(
          "trak",
          box("edts", elst(edits)),
          box(
            "mdia",
            fullBox("mdhd", 0, new Bytes().u32(0, 0, 48_000, 0)),
            fullBox("hdlr", 0, new Bytes().u32(0).ascii("soun")),
            box(
              "minf",
              box(
                "stbl",
                fullBox("stsd", 0, new Bytes().u32(1), box("sowt", entry)),
                fullBox("stsz", 0, new Bytes().u32(1, 1500)),
                fullBox("stsc", 0, new Bytes().u32(2, 1, 1000, 1, 2, 500, 1)),
                fullBox("stco", 0, new Bytes().u32(2, 64, 9000)),
              ),
            ),
          ),
        ),
      ).bytes();
    // There is no movie header, yet the empty edit of 500 reads as 0.5 s, which means a scale of
    // 1000. The first chunk has 1000 frames, so the second begins at frame 1000.
    const { tracks } = await readBytes(movie(2));
    expect(tracks).toMatchObject([
      {
        bigEndian: false,
        bits: 16,
        start_s: 0.5,
        duration_s: 0.5 + 1500 / 48_000,
        pcmChunks: [
          { offset: 64, frames: 1000, first: 0 },
          { offset: 9000, frames: 500, first: 1000 },
        ],
      },
    ]);
    await expect(readBytes(movie(3))).rejects.toThrow("a table is larger than its box");
  });

  test("no damage makes it throw anything but a refusal", async () => {
    const { file } = await remux("mp4");
    const whole = readFileSync(file);
    const { moov } = await readBytes(whole);
    // The box starts at its size, four bytes before its name. Damage begins 8 bytes later, so the
    // size and name of the index stay whole and the tables inside it are hit.
    const indexAt = whole.indexOf("moov") - 4;
    let seed = 7;
    // A fixed seed gives the same damage on each run, so a failing round can be repeated.
    const random = (below: number) => (seed = (seed * 48_271) % 2_147_483_647) % below;
    for (let round = 0; round < 400; round++) {
      const damaged = Buffer.from(whole);
      // Changes one to four bytes, depending on the round.
      for (let count = 0; count <= round % 4; count++)
        damaged[indexAt + 8 + random(moov.length - 8)] = random(256);
      const failure: unknown = await readBytes(damaged).then(
        () => null,
        (error: unknown) => error,
      );
      // A damaged file may still be readable; only an error without this code fails the test.
      if (failure) expect(failure).toMatchObject({ code: "media_unreadable" });
    }
  });

  // A place counts in display order, not in `samples`: the picture at 0.04 has place 1 but index
  // 2. The second row is half a nanosecond short of 0.08 and must still find that picture. Before
  // the first picture the place is -1.
  test.each([
    { at: 0.05, place: 1 },
    { at: 0.0799999995, place: 2 },
    { at: -0.01, place: -1 },
  ])("the sample shown at $at s has the place $place", ({ at, place }) => {
    const sample = { offset: 0, size: 0, dts: 0, key: true, duration: 0 };
    const samples = [0, 0.08, 0.04].map((time) => ({ ...sample, time }));
    expect(sampleAt(presentationOrder({ samples }), at)).toBe(place);
  });
});
