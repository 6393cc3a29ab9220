/*
 * Plays the page's part against createStudioMedia with real files: it mints an address, asks for
 * it through `handle`, and checks the status, headers and bytes. Each test starts with Talk.MOV
 * already minted, so one of the two places is taken. The last table checks rangeOf alone, without
 * a file.
 */
import { linkSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { afterEach, beforeEach, expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createStudioMedia, rangeOf, type StudioMedia } from "./media.ts";

const folder = testFolder();
/**
 * The values repeat every 251 bytes, so a slice read a few bytes off wouldn't match.
 */
const BYTES = Buffer.from(Array.from({ length: 1000 }, (_, i) => i % 251));
let media: StudioMedia;
let address: string;

beforeEach(async () => {
  writeFileSync(folder("Talk.MOV"), BYTES);
  media = createStudioMedia({ max: 2 });
  address = (await media.mint(folder("Talk.MOV"))) ?? "";
});
afterEach(() => media.clear());

const ask = (url = address, method = "GET", range?: string) =>
  media.handle({ url, method, headers: new Headers(range ? { Range: range } : {}) });

test("serves the whole file, and one range of it", async () => {
  const whole = await ask();
  expect([whole.status, whole.headers.get("Content-Type")]).toEqual([200, "video/quicktime"]);
  expect(Buffer.from(await whole.arrayBuffer())).toEqual(BYTES);
  // An open end means the last byte: 990 to 999, both included, is ten bytes.
  const part = await ask(address, "GET", "bytes=990-");
  expect(part.status).toBe(206);
  expect(part.headers.get("Content-Range")).toBe("bytes 990-999/1000");
  expect(Buffer.from(await part.arrayBuffer())).toEqual(BYTES.subarray(990));
  // HEAD gets the headers of the range, with a length of 9 - 0 + 1, but no body.
  const head = await ask(address, "HEAD", "bytes=0-9");
  expect([head.status, head.headers.get("Content-Length"), head.body]).toEqual([206, "10", null]);
});

test.each([
  { name: "POST", status: 405, from: () => ask(address, "POST") },
  { name: "a range past the end", status: 416, from: () => ask(address, "GET", "bytes=1000-") },
  { name: "an unknown address", status: 404, from: () => ask(`ot-media://m/${"0".repeat(32)}`) },
  { name: "a query", status: 404, from: () => ask(`${address}?a`) },
  { name: "another host", status: 404, from: () => ask(address.replace("//m/", "//n/")) },
])("refuses $name with $status", async ({ status, from }) => {
  const answer = await from();
  expect([answer.status, answer.body]).toEqual([status, null]);
});

test("does not serve another file that took the name", async () => {
  // Written while the old file still exists, so the two can't share an inode number. That number
  // is how `handle` tells that the known path now leads to another file.
  writeFileSync(folder("new"), "a secret");
  rmSync(folder("Talk.MOV"));
  linkSync(folder("new"), folder("Talk.MOV"));
  expect((await ask()).status).toBe(404);
});

test("a file has one address, whichever way it is reached, and few files have one", async () => {
  symlinkSync(folder("Talk.MOV"), folder("link.mov"));
  // The link is resolved to its real path first, so it matches the entry for Talk.MOV and takes no
  // second place.
  expect(await media.mint(folder("link.mov"))).toBe(address);
  for (const name of ["b.wav", "c.wav", "notes.txt"]) writeFileSync(folder(name), "x");
  expect(await media.mint(folder("notes.txt"))).toBeNull();
  expect(await media.mint(folder())).toBeNull();
  expect(await media.mint(folder("b.wav"))).toMatch(/^ot-media:\/\/m\/[0-9a-f]{32}$/);
  // Talk.MOV and b.wav fill both places, so c.wav has to wait until one is dropped.
  expect(await media.mint(folder("c.wav"))).toBeNull();
  expect([media.drop(address), media.drop(address)]).toEqual([true, false]);
  expect(await media.mint(folder("c.wav"))).not.toBeNull();
});

// An end past the file is cut to the last byte, but a number too large to be a safe integer is
// refused instead. With no start, the number counts back from the end, so "-5000" of 1000 bytes is
// the whole file and "-0" is nothing.
test.each([
  { header: null, size: 1000, range: null },
  { header: "bytes=0-", size: 1000, range: { start: 0, end: 999 } },
  { header: "bytes=5-5000", size: 1000, range: { start: 5, end: 999 } },
  { header: "bytes=-5000", size: 1000, range: { start: 0, end: 999 } },
  { header: "bytes=500-100", size: 1000, range: "bad" },
  { header: "bytes=-0", size: 1000, range: "bad" },
  { header: "bytes=0-1,5-6", size: 1000, range: "bad" },
  { header: "bytes=-", size: 1000, range: "bad" },
  { header: "bytes=0-", size: 0, range: "bad" },
  { header: "bytes=0-99999999999999999999", size: 1000, range: "bad" },
])("$header of $size bytes", ({ header, size, range }) => {
  expect(rangeOf(header, size)).toEqual(range);
});
