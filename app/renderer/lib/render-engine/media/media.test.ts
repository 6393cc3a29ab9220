import { describe, expect, test, vi } from "vitest";
import { cachedReader } from "./cached-reader.ts";
import { openFile } from "./open-media.ts";
import { blockSource, pcmSource } from "./sound-source.ts";

const PAGE = 2 ** 20;

/** The bytes rise by 1 every 1000 bytes. */
function fileOf(size: number) {
  const bytes = new Uint8Array(size);
  for (let at = 0; at < size; at += 1000) bytes.fill(at / 1000, at, at + 1000);
  const reads: [offset: number, length: number][] = [];
  const read = async (offset: number, length: number) => {
    reads.push([offset, length]);
    return bytes.subarray(offset, offset + length);
  };
  return { bytes, reads, read };
}

describe("the cached reader", () => {
  test.each([
    { name: "within a page", offset: 10, length: 50, reads: [[0, PAGE]] },
    {
      name: "over the end of a page",
      offset: PAGE - 7,
      length: 5000,
      reads: [
        [0, PAGE],
        [PAGE, PAGE],
      ],
    },
    {
      name: "over the end of the file",
      offset: 12 * PAGE + 5,
      length: 99,
      reads: [[12 * PAGE, 30]],
    },
    { name: "past the end of the file", offset: 13 * PAGE, length: 4, reads: [] },
    { name: "many pages at once", offset: 3, length: 11 * PAGE, reads: [[3, 11 * PAGE]] },
  ])("reads $name", async ({ offset, length, reads }) => {
    const file = fileOf(12 * PAGE + 30);
    const read = cachedReader(file.read, file.bytes.length);
    const [first, again] = await Promise.all([read(offset, length), read(offset, length)]);
    const expected = file.bytes.subarray(offset, offset + length);
    expect(Buffer.compare(first, expected)).toBe(0);
    expect(Buffer.compare(again, expected)).toBe(0);
    expect(file.reads).toEqual(length > 9 * PAGE ? [...reads, ...reads] : reads);
  });

  test("drops the page that was used longest ago", async () => {
    const file = fileOf(3 * PAGE);
    const read = cachedReader(file.read, file.bytes.length, 2);
    for (const page of [0, 1, 0, 2, 0, 1]) await read(page * PAGE, 1);
    expect(file.reads.map(([offset]) => offset / PAGE)).toEqual([0, 1, 2, 1]);
  });
});

describe("a sound source", () => {
  const mono = { channels: 1, bits: 16, float: false, bigEndian: false, sampleRate: 48_000 };
  /** Sample n is n + 1 steps above silence. */
  const samples = Int16Array.from({ length: 70_000 }, (_, at) => (at % 30_000) + 1);
  const bytes = new Uint8Array(samples.buffer);
  const read = async (offset: number, length: number) => bytes.subarray(offset, offset + length);
  const steps = (sound: Float32Array) => Array.from(sound, (value) => value * 0x8000);

  test.each([
    { name: "before its start", from: 23_998, expected: [0, 0, 1, 2] },
    { name: "over the end of a block", from: 89_534, expected: [5535, 5536, 5537, 5538] },
    { name: "past its end", from: 93_998, expected: [9999, 10_000, 0, 0] },
  ])("that begins half a second in, $name", async ({ from, expected }) => {
    const source = pcmSource(read, { ...mono, dataBytes: bytes.length }, 0.5);
    const bothSides = expected.flatMap((value) => [value, value]);
    expect(steps(await source.read(from, 4))).toEqual(bothSides);
  });

  test("is silent where the file is cut short", async () => {
    const source = pcmSource(read, { ...mono, dataBytes: bytes.length + 100 });
    expect(source.totalFrames).toBe(70_050);
    expect(steps(await source.read(69_999, 3))).toEqual([10_000, 10_000, 0, 0, 0, 0]);
  });

  test("follows a movie's chunks through the file", async () => {
    const chunks = [
      { offset: 2000, frames: 3, first: 0 },
      { offset: 200, frames: 2, first: 3 },
    ];
    const source = pcmSource(read, mono, 0, chunks);
    const left = steps(await source.read(0, 6)).filter((_, at) => at % 2 === 0);
    expect(left).toEqual([1001, 1002, 1003, 101, 102, 0]);
  });

  test("at another rate keeps its place in time, over the ends of blocks", async () => {
    const tone = (seconds: number) => Math.sin(2 * Math.PI * 440 * seconds);
    const source = blockSource(44_100, 44_100 * 3, -0.25, async (index) =>
      Float32Array.from({ length: 65_536 * 2 }, (_, at) =>
        tone((index * 65_536 + Math.floor(at / 2)) / 44_100),
      ),
    );
    const from = 58_000;
    const sound = await source.read(from, 4096);
    for (const frame of [0, 1000, 1400, 4095]) {
      expect(sound[frame * 2]).toBeCloseTo(tone(0.25 + (from + frame) / 48_000), 3);
    }
  });
});

test("a disk that comes back after a sleep doesn't end the export, and one that stays away does", async () => {
  vi.useFakeTimers();
  try {
    let failures = 2;
    const stat = async () => ({ exists: true, isFile: true, size: 2 * PAGE });
    const read = async () => {
      if (failures-- > 0) throw new Error("EIO");
      return Uint8Array.of(1, 2, 3);
    };
    const back = (await openFile({ stat, read }, "talk")).read(0, 3);
    await vi.runAllTimersAsync();
    expect(await back).toEqual(Uint8Array.of(1, 2, 3));
    failures = Infinity;
    const talk = await openFile({ stat, read }, "talk");
    const gone = { code: "media_unreadable", media: "talk" };
    const told = expect(talk.read(0, 3)).rejects.toMatchObject(gone);
    await vi.runAllTimersAsync();
    await told;
    await expect(talk.read(PAGE, 3)).rejects.toMatchObject(gone); // without another wait
  } finally {
    vi.useRealTimers();
  }
});
