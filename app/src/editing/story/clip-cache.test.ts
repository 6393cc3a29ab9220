/*
 * Exercises the clip cache on real files, first by itself and then underneath readFacts. The first
 * tests cover the key, the match between a record and its file, and what put and createClipCache
 * refuse. The later ones count probes through a scripted probe to show which facts are kept and
 * which are asked for again.
 */
import { mkdirSync, readdirSync, statSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { composeFacts, type MediaFacts } from "../media/probe-clip/index.ts";
import { createClipCache, fileKey, statMs } from "./clip-cache.ts";
import { readFacts } from "./ingest/clip-facts.ts";

const folder = testFolder();
/**
 * A new cache over the same folder at each call, so a record that is found must have come from
 * disk.
 */
const openCache = () => createClipCache({ userData: folder(), storyId: "trip-1" });

function clip(): string {
  writeFileSync(folder("clip.mov"), "movie");
  // The time has a part below a millisecond, which statMs must keep when it adds the seconds times
  // 1000 to the remaining nanoseconds divided by 1e6, here about 123.456.
  utimesSync(folder("clip.mov"), 1_700_000_000, 1_700_000_000.123456);
  return folder("clip.mov");
}

test("a file has one key, however its status was read", () => {
  const file = clip();
  const [plain, big] = [statSync(file), statSync(file, { bigint: true })];
  expect(statMs(big)).toBe(statMs(plain));
  expect(fileKey(big)).toBe(fileKey(plain));
});

test("a record is found until its file changes", async () => {
  const file = clip();
  const status = statSync(file);
  const key = fileKey(status);
  // The data brings its own v and key. put spreads the data first and its own fields after it, so
  // v 9 is stored as 1 and "mine" gives way to the real key.
  await openCache().put(key, status, { facts: "read", v: 9, key: "mine" });
  expect(await openCache().get(key, status)).toMatchObject({ facts: "read", v: 1, key });
  const { dev, ino, mtimeMs } = status;
  // The key is the old one, so the record is found, but its size is 5 and the status says 6. That
  // mismatch alone makes get return null.
  expect(await openCache().get(key, { dev, ino, mtimeMs, size: 6 })).toBeNull();
});

test("refuses a foreign key, a record without bound and a story id with a path", async () => {
  const status = statSync(clip());
  await expect(openCache().put("../x", status, {})).rejects.toThrow("not a cache key");
  // The text has 256 * 1024 characters, which is the limit itself, so the JSON around it takes the
  // record over.
  const huge = { text: "x".repeat(262_144) };
  await expect(openCache().put(fileKey(status), status, huge)).rejects.toThrow("too large");
  const escape = { userData: folder(), storyId: "../x" };
  expect(() => createClipCache(escape)).toThrow("the story id is not a plain name");
});

// ---- Facts through the cache

function probing(answers: Partial<MediaFacts>[]) {
  const probed: string[] = [];
  const probe = async (file: string): Promise<MediaFacts> => {
    probed.push(file);
    // Each probe uses up one answer. Once the list is empty, shift gives undefined, which spreads
    // to nothing, and the plain avfoundation facts are returned.
    return { ...composeFacts({ file }), duration_from: "avfoundation", ...answers.shift() };
  };
  return { probed, deps: { cache: openCache(), probe } };
}

test("a clip is probed once, and what its path says is read anew", async () => {
  const file = clip();
  const { probed, deps } = probing([]);
  expect(await readFacts(file, [], deps)).toMatchObject({ cached: false });
  // The names beside the clip differ from the first call. The proxy must come from them although
  // the facts come from the record.
  const again = await readFacts(file, ["CLIP.MOV", "clip.LRV"], deps);
  expect(again).toMatchObject({ cached: true, facts: { file, take: { proxy: "clip.LRV" } } });
  expect(probed).toEqual([file]);
});

test("what could not be read now is asked again", async () => {
  const file = clip();
  const { probed, deps } = probing([
    { duration_from: "mvhd" },
    { problems: ["the file: EIO: i/o error"] },
    { problems: ["the file's boxes: EIO: i/o error, read"] },
  ]);
  // Four passes: the first three use up the scripted answers and none is kept, and the fourth gets
  // the plain answer, which is. The fifth read below therefore finds a record, and the count stays
  // at 4.
  for (const _ of "1234") await readFacts(file, [], deps);
  expect(await readFacts(file, [], deps)).toMatchObject({ cached: true });
  expect(probed).toHaveLength(4);
});

test("a cache that cannot be written costs only the cache", async () => {
  const file = clip();
  const { deps } = probing([]);
  mkdirSync(join(deps.cache.dir, ".."), { recursive: true });
  // A plain file where the cache folder belongs makes writing a record fail, while the facts must
  // still be returned.
  writeFileSync(deps.cache.dir, "in the way");
  expect(await readFacts(file, [], deps)).toMatchObject({ cached: false });
  expect(readdirSync(folder())).toContain("clip.mov");
});
