/*
 * Runs the cache against files on disk. Each `open()` builds a new cache over the same folder, so
 * a second call acts as a restart and knows only what was saved.
 */
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createLineCache, MAX_BYTES_PER_LINE } from "./line-cache.ts";

const folder = testFolder();
const LINE = {
  provider: "managed",
  voice: "gateway",
  lang: "en",
  text: "Let me look.",
  rev: "a",
  mime: "audio/pcm;rate=24000",
  bytes: Buffer.from("sound"),
};
const open = (maxEntries = 400) => createLineCache({ dir: folder("cache"), maxEntries });
const lineFiles = () => readdirSync(folder("cache")).filter((name) => name.endsWith(".bin"));

test("a line survives a restart, under its own voice and language, without its text", () => {
  expect(open().put(LINE)).toBe(true);
  const cache = open();
  expect(cache.get(LINE)).toEqual({ mime: LINE.mime, bytes: LINE.bytes });
  // The second lookup runs only if the first misses, so null proves that both missed.
  expect(cache.get({ ...LINE, lang: "de" }) ?? cache.get({ ...LINE, voice: "Ava" })).toBeNull();
  expect(readFileSync(folder("cache", "index.json"), "utf8")).not.toContain(LINE.text);
});

test.each([
  { name: "too long", bytes: Buffer.alloc(MAX_BYTES_PER_LINE + 1) },
  { name: "empty", bytes: Buffer.alloc(0) },
  { name: "not audio", mime: "text/html" },
])("a line that is $name is not written", (line) => {
  expect([open().put({ ...LINE, ...line }), existsSync(folder("cache"))]).toEqual([false, false]);
});

test("a full cache drops the line stored first, although it was just read", () => {
  const cache = open(2);
  for (const text of ["one", "two"]) cache.put({ ...LINE, text });
  cache.get({ ...LINE, text: "one" });
  // The third line exceeds the limit of two, so "one" goes. If all three were stored in the same
  // millisecond, the stable sort would still keep their insertion order.
  cache.put(LINE);
  expect([cache.get({ ...LINE, text: "one" }), lineFiles().length]).toEqual([null, 2]);
});

test("a new revision drops only that voice's revised lines in that language", () => {
  const cache = open();
  // Each variant has one reason to stay: another language, no revision, or the new revision
  // already. Four lines are stored, one is dropped and three remain.
  const kept = [{ lang: "de" }, { text: "unrevised", rev: "" }, { text: "new", rev: "b" }];
  for (const line of [{}, ...kept]) cache.put({ ...LINE, ...line });
  expect(cache.noteRev({ ...LINE, rev: "b" })).toBe(1);
  expect([open().get(LINE), open().size()]).toEqual([null, 3]);
});

test("an entry is dropped when its file is gone, or when it names another file", () => {
  open().put(LINE);
  const [file = ""] = lineFiles();
  const index = folder("cache", "index.json");
  const intact = readFileSync(index, "utf8");
  writeFileSync(folder("secret"), "secret");
  // Only the `file` field ends in `.bin`, so the key stays valid and the mismatch between the two
  // is what rejects the entry.
  writeFileSync(index, intact.replace(file, "../secret"));
  expect(open().get(LINE)).toBeNull();

  writeFileSync(index, intact);
  rmSync(folder("cache", file));
  // The failed `get` also saves the index, so the cache opened next counts no entries.
  expect([open().get(LINE), open().size()]).toEqual([null, 0]);
});
