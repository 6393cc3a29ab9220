/*
 * Tests reading loops from real files: ffmpeg makes small CAF and AIFF sounds in a test folder,
 * and the tests append hand-built chunks for what it isn't asked to write. Each file is then read
 * back through readLoopFile, or a whole folder through inventoryLoops. The file names in the
 * inventory test matter, because its counts cover everything under the "loops" folder. parseKey is
 * tested on plain text, without files.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { expect, test } from "vitest";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { inventoryLoops, type LoopEntry, parseKey, readLoopFile } from "./index.ts";

const folder = testFolder();

/** ffmpeg writes the container and its texts. */
function sound(name: string, seconds: number, texts: Record<string, string> = {}): string {
  // The name may hold subfolders, and these must exist before ffmpeg writes there.
  const file = folder("loops", name);
  mkdirSync(dirname(file), { recursive: true });
  const plain = folder("plain.wav");
  ffmpeg(`-f lavfi -i sine=d=${seconds}:r=44100 FILE`, plain);
  const metadata = Object.entries(texts).flatMap(([key, value]) => [
    "-metadata",
    `${key}=${value}`,
  ]);
  ffmpeg(["-i", "FILE", ...metadata].join(" "), plain, file);
  return file;
}

/**
 * Puts an id and a big-endian size before the body. CAF has sizes of 8 bytes and AIFF of 4; the
 * number goes into the last four, and the upper half of a long one stays zero. No padding is
 * added, so a body for AIFF must have an even length.
 */
const chunk = (id: string, body: Buffer, sizeBytes: 4 | 8): Buffer => {
  const size = Buffer.alloc(sizeBytes);
  size.writeUInt32BE(body.length, sizeBytes - 4);
  return Buffer.concat([Buffer.from(id, "latin1"), size, body]);
};
/**
 * Writes each value as 16 bits, big-endian, so a 32-bit field takes two values: 0, 8 is the number
 * 8.
 */
const numbers = (...values: number[]) => {
  const body = Buffer.alloc(values.length * 2);
  for (const [at, value] of values.entries()) body.writeUInt16BE(value, at * 2);
  return body;
};
/**
 * readLoopFile returns a failure as an entry with an error. Throwing it here makes a test fail
 * with that reason and not with a mismatch of fields.
 */
const read = async (file: string): Promise<LoopEntry> => {
  const entry = await readLoopFile(file);
  if ("error" in entry) throw new Error(entry.error);
  return entry;
};

test("a CAF loop tells its tempo, key and tags", async () => {
  const file = sound("Apple/Pack/Beat.caf", 4, {
    tempo: "120",
    key_signature: "x",
    title: "Slow_beat",
  });
  // Four seconds at 120 beats a minute are 4 × 120 / 60 = 8 beats.
  expect(await read(file)).toMatchObject({
    kind: "loop",
    format: "caf",
    name: "Slow_beat",
    duration_s: 4,
    tempo: 120,
    beats: 8,
    seen: { tempo: "info" },
  });

  // Keys and values take turns, with a zero byte between them. The stray space and comma test that
  // descriptors are trimmed and blanks dropped.
  const dict = ["Category", "Sound Effects", "Descriptors", "Dark, Relaxed ,"].join("\0");
  const id = Buffer.from("29819273b5bf4aefb78d62d1ef90bb2c", "hex");
  const body = Buffer.concat([id, numbers(0, 2), Buffer.from(`${dict}\0`)]);
  const whole = readFileSync(file);
  writeFileSync(file, Buffer.concat([whole, chunk("uuid", body, 8)]));
  expect(await read(file)).toMatchObject({ kind: "effect", descriptors: ["dark", "relaxed"] });
  // Starts from the bytes before the tags were added. Three more bytes are too few for a chunk
  // header, and the failure must come back as an entry, not be thrown.
  writeFileSync(file, Buffer.concat([whole, Buffer.from("abc")]));
  expect(await readLoopFile(file)).toMatchObject({ error: "the file ends inside a chunk" });
});

test("an AIFF loop tells its beats, and a length that fits no beat makes it untimed", async () => {
  const file = sound("Keys.aiff", 4);
  const whole = readFileSync(file);
  // Eight beats in A minor, in four-four time.
  const basc = chunk("basc", numbers(0, 1, 0, 8, 57, 1, 4, 4, 0), 4);
  const looped = Buffer.concat([whole, basc]);
  // The size in the header must grow with the file, because readAiff stops at the end it gives and
  // would not reach the new chunk.
  looped.writeUInt32BE(looped.length - 8, 4);
  writeFileSync(file, looped);
  expect(await read(file)).toMatchObject({
    kind: "loop",
    tempo: 120,
    beats: 8,
    sig: { num: 4, den: 4 },
    key: { name: "A", scale: "minor" },
  });
  // 2.1 seconds at 120 beats a minute are 4.2 beats, so the stated tempo can't be true of a loop
  // and is dropped.
  const odd = await read(sound("Odd.caf", 2.1, { tempo: "120" }));
  expect(odd).toMatchObject({ kind: "untimed", tempo: null });
  expect(odd.why).toContain("not a whole number of beats");
});

test("an inventory lists every folder, and a broken file stops none", async () => {
  sound("Apple/Pack/B.caf", 2, { tempo: "120" });
  sound("Mine/A.aif", 1);
  // The broken file counts among the files and as unreadable but is not listed as a loop. The
  // hidden one is not counted at all.
  writeFileSync(folder("loops", "Mine", "Broken.caf"), "caff with nothing in it");
  writeFileSync(folder("loops", "Mine", ".hidden.caf"), "");
  // The second folder is never made; it must be reported as not found without failing the whole
  // inventory.
  const roots = [folder("loops"), folder("gone")];
  const found = await inventoryLoops({ roots });
  expect(found.loops.map(({ name, source }) => [name, source])).toEqual([
    ["B", "apple"],
    ["A", "own"],
  ]);
  expect(found.counts).toEqual({
    files: 3,
    loop: 1,
    "one-shot": 0,
    effect: 0,
    untimed: 1,
    unreadable: 1,
  });
  expect(found.roots).toMatchObject([{ found: true, files: 3 }, { found: false }]);
  // Three files against a limit of two, so the list has to say that it was cut.
  expect(await inventoryLoops({ roots, maxFiles: 2 })).toMatchObject({ truncated: true });
});

// Flats come back as the sharp of the same pitch, so Bb is A# and Cb is B. A small m means minor
// and a capital M major; without either the scale stays null.
test.each([
  ["F#m", "F#", "minor"],
  ["Bb minor", "A#", "minor"],
  ["Cb", "B", null],
  ["bB", "A#", null],
  ["G#M", "G#", "major"],
  ["E major", "E", "major"],
])("the key %s is %s", (text, name, scale) => {
  expect(parseKey(text)).toMatchObject({ name, scale });
  // The whole text has to be a key, so words after a valid one make it null.
  expect(parseKey(`${text} or so`)).toBeNull();
});
