/*
 * Checks readZipMember against real files on disk, built from one small package with two members.
 * Most cases copy that package, overwrite a single field at a known ZIP offset, and expect either
 * the member's text or a particular message. The offsets are taken from the intact package once,
 * so they hold only for copies in which nothing has moved. The test of a stored member inserts
 * bytes and therefore works out its own.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { crc32 } from "node:zlib";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { zipFile } from "#dev/test-kit/office-files.ts";
import { readZipMember } from "./zip-member.ts";

const folder = testFolder();
const TEXT = '{"capsuleName":"Otter"}'.repeat(20);
/**
 * The first member's path ends in the wanted name, so a reader that compared only base names would
 * return "other".
 */
const packageFile = zipFile({ "a/definition.json": "other", "definition.json": TEXT });
/**
 * Turns the member into text, and keeps null apart from an empty member. Without `maxBytes` the
 * reader's own limit applies.
 */
const read = (bytes: Uint8Array, name = "definition.json", maxBytes?: number) => {
  const file = join(folder(), "Title.mogrt");
  writeFileSync(file, bytes);
  return readZipMember(file, name, { ...(maxBytes && { maxBytes }) }).then(
    (member) => member?.toString() ?? null,
  );
};

/** Where the records of the second member stand. */
const END = packageFile.length - 22;
const HEADER = packageFile.lastIndexOf("PK\u0001\u0002");
const LOCAL = packageFile.readUInt32LE(HEADER + 42);
/**
 * Works on a copy, since the tests share `packageFile`. Pass 2 for the 16-bit fields, or the
 * neighbouring field is overwritten as well.
 */
const changed = (at: number, value: number, bytes: 2 | 4 = 4): Buffer => {
  const copy = Buffer.from(packageFile);
  copy.writeUIntLE(value, at, bytes);
  return copy;
};

test("reads the one member of exactly that name", async () => {
  expect(await read(packageFile)).toBe(TEXT);
  expect(await read(packageFile, "Definition.json")).toBeNull();
  // The directory now claims 65,000 entries but holds two. The name must be absent, because a
  // match would return before the walk reaches the missing third header.
  await expect(read(changed(END + 10, 65_000, 2), "absent")).rejects.toThrow("central directory");
});

test("finds the end record that ends the file, though the comment holds another", async () => {
  // The comment is a full end record and 4 more bytes. Read as the end record, that inner one
  // would stop 4 bytes short of the file's end, so the search has to go on to the outer one.
  const comment = Buffer.concat([packageFile.subarray(END), Buffer.from(" end")]);
  const commented = Buffer.concat([changed(END + 20, comment.length, 2), comment]);
  expect(await read(commented)).toBe(TEXT);
});

test("reads a stored member, and a name by its declared encoding", async () => {
  const name = "größe.json";
  const zip = zipFile({ [name]: "" });
  const header = zip.lastIndexOf("PK\u0001\u0002");
  const stored = Buffer.concat([zip.subarray(0, header), Buffer.from("ink"), zip.subarray(header)]);
  // The 3 inserted bytes push the central header and the end record back by 3, so the directory
  // offset in the end record is rewritten below too.
  const [central, end] = [header + 3, zip.length + 3 - 22];
  stored.writeUInt16LE(0x800, central + 8);
  stored.writeUInt16LE(0, central + 10);
  stored.writeUInt32LE(crc32("ink"), central + 16);
  stored.writeUInt32LE(3, central + 20);
  stored.writeUInt32LE(3, central + 24);
  stored.writeUInt32LE(central, end + 16);
  // The empty text was packed into two bytes. What follows them is the stored one.
  stored.writeUInt16LE(2, 28);
  expect(await read(stored, name)).toBe("ink");
  // Without the UTF-8 flag the same name bytes are read as Latin-1, where "ö" and "ß" become two
  // characters each, and the name no longer matches.
  stored.writeUInt16LE(0, central + 8);
  expect(await read(stored, name)).toBeNull();
});

test.each([
  { name: "no package", bytes: Buffer.from("PK"), message: "not a package" },
  { name: "a cut end", bytes: packageFile.subarray(0, -1), message: "not a package" },
  { name: "two disks", bytes: changed(END + 4, 1, 2), message: "a package split over disks" },
  { name: "zip64", bytes: changed(END + 16, 0xffffffff), message: "a zip64 package" },
  { name: "a huge directory", bytes: changed(END + 12, 0x7fffffff), message: "central directory" },
  { name: "a long name", bytes: changed(HEADER + 28, 60_000, 2), message: "central directory" },
  { name: "encryption", bytes: changed(HEADER + 8, 1, 2), message: "an encrypted member" },
  { name: "a zip64 member", bytes: changed(HEADER + 42, 0xffffffff), message: "a zip64 member" },
  { name: "a huge member", bytes: changed(HEADER + 24, 1 << 30), message: "too large" },
  { name: "another local header", bytes: changed(LOCAL, 0), message: "a bad local header" },
  { name: "data past the end", bytes: changed(LOCAL + 28, 60_000, 2), message: "runs past" },
  { name: "an offset past the end", bytes: changed(HEADER + 42, 1 << 30), message: "ends early" },
  {
    name: "method 12",
    bytes: changed(HEADER + 10, 12, 2),
    message: "compression method 12 is not",
  },
  { name: "a wrong length", bytes: changed(HEADER + 24, 5), message: "length does not match" },
  { name: "a wrong checksum", bytes: changed(HEADER + 16, 7), message: "checksum does not match" },
])("refuses $name", async ({ bytes, message }) => {
  // The message needs to contain only the given part. As the reader stops at its first failed
  // check, each row also depends on the order of those checks.
  await expect(read(bytes)).rejects.toThrow(message);
});

// The declared 9 bytes pass the check against the limit of 2000, so only the cap on inflation can
// stop the million bytes of output.
test("inflates no more than it may, whatever size the package declares", async () => {
  const bomb = zipFile(
    { "definition.json": "a".repeat(1_000_000) },
    { sizes: { "definition.json": 9 } },
  );
  await expect(read(bomb, "definition.json", 2000)).rejects.toThrow("larger than 2000 bytes");
});
