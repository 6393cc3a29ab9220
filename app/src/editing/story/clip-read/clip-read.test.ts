/*
 * Runs whole story reads on a real worker thread, with a small reader module in place of the
 * built-in one. pile writes the clips and that module, read starts the thread and collects its
 * progress, and the reader notes each id in a text file, which shows what was truly read and what
 * came from a record. The tests then end reads in different ways, change or remove files, and
 * start again over the same story folder to see what was kept.
 */
import { EventEmitter } from "node:events";
import {
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { mkdtemp } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { buildChild } from "#dev/test-kit/run-child.ts";
import {
  clearLeftReads,
  loadCached,
  type ReaderClip,
  type ReadProgress,
  startStoryRead,
} from "./index.ts";

let built = "";
let thread = "";
beforeAll(async () => {
  // The thread's program is built once for the whole suite, in a folder outside the one that
  // testFolder gives, and removed after the last test.
  built = await mkdtemp(join(tmpdir(), "ottervale-reader-"));
  thread = await buildChild("app/src/editing/story/clip-read/worker.ts", built);
});
afterAll(() => rmSync(built, { recursive: true }));

const folder = testFolder();

/**
 * Three clips, and a reader that writes down each one. "slow" waits until it is stopped, "bad" fails, and the disk goes
 * away with "last".
 */
function pile(...names: string[]): ReaderClip[] {
  mkdirSync(folder("story"), { recursive: true });
  // The reader is written as a module file because the analyser option takes an absolute path, not
  // a function. File names steer it: it notes the id first, so a clip that fails or is stopped is
  // counted too.
  writeFileSync(
    folder("reader.mjs"),
    `import { appendFileSync, mkdtempSync, rmSync } from "node:fs";
    import { dirname } from "node:path";
    import { setTimeout } from "node:timers/promises";
    export async function analyseClip({ id, file }, { signal, tmpdir }) {
      appendFileSync(${JSON.stringify(folder("read.txt"))}, id + " ");
      if (file.includes("last")) rmSync(dirname(file), { recursive: true });
      if (file.includes("bad")) throw new Error("damaged");
      if (file.includes("slow")) {
        mkdtempSync(tmpdir + "/ot-quality-");
        await setTimeout(60_000, null, { signal });
      }
      return { ok: true, source: null, summary: { v: 1, clip: id, bytes: 20 }, track: {} };
    }`,
  );
  return names.map((name, i) => {
    writeFileSync(folder(name), name);
    // Ids follow the place in the list, so the second name is c002 whatever it is called.
    return { id: `c00${i + 1}`, file: folder(name), fps: null, duration_s: 10, proxy: null };
  });
}

function read(clips: ReaderClip[], more: Partial<Parameters<typeof startStoryRead>[0]> = {}) {
  const progress: ReadProgress[] = [];
  const story = startStoryRead({
    storyDir: folder("story"),
    clips,
    analyser: folder("reader.mjs"),
    thread,
    onProgress: (one) => void progress.push(one),
    ...more,
  });
  return { story, progress };
}

const clipsRead = () => readFileSync(folder("read.txt"), "utf8").trim().split(" ");

test("reads each clip once, names those that failed, and skips what it has", async () => {
  const clips = pile("a.mov", "bad.mov", "c.mov");
  const first = read(clips);
  expect(await first.story.done).toMatchObject({
    state: "done",
    read: 2,
    failed: [{ id: "c002", why: "damaged" }],
  });
  // A failed clip sends no progress, so done goes from 1 straight to 3.
  expect(first.progress.map(({ id, done, cached }) => [id, done, cached])).toEqual([
    ["c001", 1, false],
    ["c003", 3, false],
  ]);
  expect(readdirSync(folder("story"))).toEqual(["clips"]);

  // Other content at the same path gives a.mov a new key, so it is read again. c.mov comes from
  // its record, and bad.mov, which left none, is tried once more. That makes read 1 and cached 1,
  // with c001 and c002 added to the notes.
  writeFileSync(folder("a.mov"), "another film");
  const second = read(clips);
  expect(await second.story.done).toMatchObject({ read: 1, cached: 1 });
  expect(clipsRead()).toEqual(["c001", "c002", "c003", "c001", "c002"]);
});

test("a record follows its file when the pile has changed", async () => {
  const clips = pile("a.mov", "b.mov");
  await read(clips).story.done;
  // The same file under another id, as when a clip gets a new place in the pile.
  const moved = { id: "c1234", file: folder("b.mov") };
  const record = await loadCached(folder("story"), moved);
  // The record takes on the id asked for, in the summary too. The reader's 20 bytes are not kept:
  // {"v":1,"clip":"c1234"} has 22 characters.
  expect(record).toMatchObject({ id: "c1234", summary: { v: 1, clip: "c1234", bytes: 22 } });
  // The rename puts the first file at the second path. Its device, inode, size and time stay the
  // same, so its own record is still found.
  renameSync(folder("a.mov"), folder("b.mov"));
  expect(await loadCached(folder("story"), moved)).toMatchObject({ id: "c1234" });
});

test.each([
  { name: "a stop", state: "stopped" },
  { name: "a kill", state: "killed" },
  { name: "a sleep of the computer", state: "interrupted" },
])("$name loses only the clip at hand, and leaves nothing behind", async ({ state }) => {
  const clips = pile("a.mov", "slow.mov", "c.mov");
  const powerMonitor = new EventEmitter();
  const { story, progress } = read(clips, { powerMonitor });
  // Waits until the slow clip has begun and the first one is reported. An earlier stop could end
  // the read before a clip is at hand.
  await expect.poll(() => [clipsRead().length, progress.length]).toEqual([2, 1]);
  // stop only sets the shared number, and the thread reports its own end. kill and the suspend
  // event fix the result first and give the thread 2000 ms before it is terminated.
  if (state === "stopped") story.stop();
  else if (state === "killed") story.kill();
  else powerMonitor.emit("suspend");
  expect(await story.done).toMatchObject({ state });
  expect(progress).toHaveLength(1);
  // The slow reader made a folder in tmp and never removed it, so this shows that the exit handler
  // clears what is left.
  expect(readdirSync(folder("story"))).toEqual(["clips"]);
  expect(powerMonitor.listenerCount("suspend")).toBe(0);

  // Without "slow" in its name the file is read at once. The first clip has its record, so two are
  // read and one is cached.
  renameSync(folder("slow.mov"), folder("b.mov"));
  const next = clips.with(1, {
    id: "c002",
    file: folder("b.mov"),
    fps: null,
    duration_s: 1,
    proxy: null,
  });
  expect(await read(next).story.done).toMatchObject({ state: "done", read: 2, cached: 1 });
});

test.each([
  ["last.mov", 2],
  ["last-bad.mov", 1],
])(
  "a disk that goes away at %s ends the read, so that its other clips are not given up",
  async (name, count) => {
    // With volumesRoot set to the test folder, "card" stands where a mounted disk would.
    mkdirSync(folder("card"));
    const clips = pile("a.mov", `card/${name}`, "linked.mov");
    renameSync(folder("linked.mov"), folder("card/c.mov"));
    // The link lies outside the card but leads to a file on it, so it breaks when the card goes.
    // It must not be listed as failed either.
    symlinkSync(folder("card/c.mov"), folder("linked.mov"));
    const { story } = read(clips, { volumesRoot: folder() });
    // last.mov still returns a result after the card is gone, so it counts with a.mov as 2.
    // last-bad.mov throws, which leaves 1, and it is not named as failed.
    expect(await story.done).toMatchObject({ state: "stopped", read: count, failed: [] });
  },
);

test("clips in a folder that was deleted are left out, and the others are read", async () => {
  // Only the inner folder disappears here and the card stays, so the read goes on: b.mov fails as
  // c002 and c.mov is still read.
  mkdirSync(folder("card/old"), { recursive: true });
  const clips = pile("card/old/last.mov", "card/old/b.mov", "card/c.mov");
  const { story } = read(clips, { volumesRoot: folder() });
  expect(await story.done).toMatchObject({ state: "done", read: 2, failed: [{ id: "c002" }] });
});

test("what a killed app left behind is removed at the next start, and what it read stays", () => {
  mkdirSync(folder("story", "trip", "tmp", "ot-sound-1"), { recursive: true });
  mkdirSync(folder("story", "trip", "clips"));
  clearLeftReads(folder("story"));
  expect(readdirSync(folder("story", "trip"))).toEqual(["clips"]);
});

test("a pause holds the read between clips until it goes on or stops", async () => {
  const clips = pile("a.mov", "b.mov");
  const { story, progress } = read(clips);
  story.pause();
  // Both commands overwrite one shared number, so the last one counts, even if the thread has not
  // looked at it yet.
  story.resume();
  expect(await story.done).toMatchObject({ state: "done", read: 2 });
  expect(progress.at(-1)).toMatchObject({ done: 2, eta_s: 0 });
  const paused = read(clips);
  paused.story.pause();
  // stop replaces the pause and wakes a waiting thread, so a paused read can end without being
  // resumed.
  paused.story.stop();
  expect(await paused.story.done).toMatchObject({ state: "stopped" });
});

test("refuses what it could not read safely", () => {
  const [clip] = pile("a.mov");
  if (!clip) return;
  // checkOptions throws before a folder is cleared or a thread started, so the error comes from
  // the call itself and not through done.
  expect(() => read([{ ...clip, file: "a.mov" }])).toThrow("an absolute file");
  expect(() => read([clip], { storyDir: "story" })).toThrow("the story folder must be");
});
