/*
 * Checks the inventory code without Final Cut or osascript, by feeding fixed values to its pure
 * functions. One printed reply is parsed once and shared by the tests that find a project and
 * count revisions, so a change to that sample affects both. The other tests use tables of their
 * own for arguments, script errors, unreadable replies and verdicts.
 */
import { expect, test } from "vitest";
import { classifyScriptError, parseInventory } from "./parse-inventory.ts";
import { inventoryArgs } from "./read-inventory.ts";
import { findProject, highestRevision, verifyProject } from "./verify-project.ts";

const bundleId = "com.apple.FinalCut";

// In the first row ".." and the end slash are resolved, the suffix is dropped from the name
// whatever its case, and the accent is composed. An absent event becomes "", which means any, but
// a blank one or one of 256 characters, over the limit of 255, refuses the whole target.
test.each([
  {
    target: { bundleId, library: "/Volumes/A/../B/Tour.FCPBUNDLE/", event: "Cafe\u0301" },
    args: [bundleId, "/Volumes/B/Tour.FCPBUNDLE", "Tour", "Caf\u00e9", ""],
  },
  { target: { bundleId, library: "Tour" }, args: [bundleId, "", "Tour", "", ""] },
  { target: { bundleId, event: "e".repeat(256) }, args: null },
  { target: { bundleId, event: " " }, args: null },
  { target: { bundleId: "com.apple.iMovieApp" }, args: null },
])("arguments for $target", ({ target, args }) => {
  expect(inventoryArgs(target)).toEqual(args);
});

test.each([
  { error: { code: "ENOENT" }, why: "no-osascript" },
  { error: { code: 1, stderr: "0:9: execution error: (-1743)\n" }, why: "automation-denied" },
  { error: { killed: true }, why: "timeout" },
  { error: { stderr: "AppleEvent timed out. (-1712)" }, why: "timeout" },
  { error: { stderr: "Application isn’t running. (-600)" }, why: "not-running" },
  { error: { message: "unsupported" }, why: "error" },
])("a failed read: $why", ({ error, why }) => {
  // The fields are put on a real Error, so a row without stderr is judged by its message, as
  // "unsupported" is.
  expect(classifyScriptError(Object.assign(new Error(error.message), error)).why).toBe(why);
});

const time = (value: number, timescale: number, flags = 1) => ({ value, timescale, flags });
const project = (name: string, frames: number) => ({
  name,
  id: "1",
  frameDuration: time(1001, 30_000),
  duration: time(frames * 1001, 30_000),
});
/**
 * Two libraries share the name "Tour", and only the second has a path. The bare string must be
 * dropped by the parser without harm to its neighbours.
 */
const printed = {
  state: "ok",
  libraries: [
    "not a record",
    { name: "Tour", file: null, events: [{ name: "Days", projects: [project("Cut", 10)] }] },
    {
      name: "Tour",
      file: "file:///Volumes/B/Tour%20one.fcpbundle/",
      events: [
        {
          name: "Days",
          projects: [
            project("Cut", 300),
            ...["r2", "r11", "r0", "r1234567", "r12) old"].map((end) =>
              project(`Talk (x) (Ottervale ${end})`, 0),
            ),
          ],
        },
      ],
    },
  ],
};
const inventory = parseInventory(JSON.stringify(printed));
const place = { library: "/Volumes/B/Tour one.fcpbundle", event: "Days", project: "Cut" };

test("a library is told by its path, and by its name when it has none", () => {
  // 300 frames of 1001/30000 are 300300/30000, reduced to 1001/100. The library without a path
  // holds 10 frames, which gives 1001/3000.
  expect(findProject(inventory, place)?.project.duration).toEqual({ num: 1001, den: 100 });
  const nameless = { ...place, library: "/Volumes/C/Tour.fcpbundle" };
  expect(findProject(inventory, nameless)?.project.duration).toEqual({ num: 1001, den: 3000 });
  expect(findProject(inventory, { ...place, event: "days" })).toBeNull();
});

test("counts the revisions of one clip", () => {
  const counted = { library: place.library, event: "Days", clip: "Talk (x)" };
  // 11 beats 2 because revisions are compared as numbers. r0, the seven-digit number and the one
  // with text after its bracket don't count.
  expect(highestRevision(inventory, counted)).toBe(11);
  expect(highestRevision(inventory, { ...counted, clip: "Talk" })).toBe(0);
  expect(highestRevision({ ok: false, why: "timeout" }, counted)).toBeNull();
});

test.each(["", "[]", '{"state":"ok"}', '{"state":"done","libraries":[]}'])(
  "unreadable: %s",
  (text) => {
    expect(parseInventory(text)).toEqual({ ok: false, why: "unreadable" });
  },
);

const FILM = { num: 1001, den: 30_000 };
const frames = (count: number) => ({ num: count * 1001, den: 30_000 });
// Against 300 expected frames, 299 is within the tolerance and 298 is not. The last row has the
// right length, yet fails on its frame duration, which is compared first.
test.each([
  { frameDuration: FILM, duration: frames(299), why: null, status: "verified" },
  { frameDuration: FILM, duration: frames(298), why: "duration-mismatch", status: "failed" },
  { frameDuration: FILM, duration: frames(0), why: "sequence-empty", status: "unverified" },
  { frameDuration: FILM, duration: null, why: "duration-unread", status: "unverified" },
  {
    frameDuration: { num: 1, den: 30 },
    duration: frames(300),
    why: "frame-duration-mismatch",
    status: "failed",
  },
])("a project is $status: $why", ({ why, status, ...read }) => {
  const made = { rate: "30000/1001", durationFrames: 300 };
  expect(verifyProject(read, made)).toMatchObject({ why, status });
});
