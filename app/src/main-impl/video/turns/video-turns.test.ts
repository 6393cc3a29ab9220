import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import {
  createRoutingRig,
  type RigOptions,
  standInEditing,
  standInNotetaker,
} from "#dev/test-kit/routing-rig.ts";
import type { EditingLane } from "./lane.ts";
import { FINAL_CUT } from "./video-turns.ts";

const clock = createTestClock();
const FINDER = "com.apple.finder";
const SAFARI = "com.apple.Safari";
function setUp(lane: Partial<EditingLane> = {}, options: Partial<RigOptions> = {}) {
  const editing = standInEditing(lane);
  const rig = createRoutingRig({
    clock,
    neighbours: { editing, notetaker: standInNotetaker() },
    ...options,
  });
  return { ...rig, calls: editing.calls };
}

test.each([
  { words: "how do I add music to this video", app: FINAL_CUT, expected: false },
  { words: "I’d like some music", app: FINAL_CUT, expected: true },
  { words: "I’d like some music", app: "com.apple.mail", expected: false },
  { words: "add a title card", app: FINDER, expected: true },
  { words: "add a title card, oh forget it", app: FINDER, expected: false },
  { words: "add a title card in Keynote", app: FINDER, expected: false },
  { words: "make a vertical version for instagram.com", app: FINDER, expected: true },
  { words: "find a vertical version on instagram.com", app: FINDER, expected: false },
  { words: "Sort the videos by size", app: FINDER, expected: false },
  { words: "Sort these videos by name", app: FINDER, expected: false },
  { words: "Sort the videos by date", app: SAFARI, expected: false },
  { words: "Sort my videos by date", app: "com.apple.Photos", expected: false },
  { words: "Sort my clips from the trip", app: FINDER, expected: true },
])("$words over $app is a video turn: $expected", ({ words, app, expected }) => {
  expect(setUp().video.isVideoTurn(words, { app })).toBe(expected);
});

test.each([
  { words: "Can we cover the cut with cutaways?", expected: true },
  { words: "how do I cover the cut with cutaways", expected: false },
  { words: "Can we add a title card in Keynote?", expected: false },
])("$words is a video task: $expected", ({ words, expected }) => {
  expect(setUp().video.isVideoTask(words, { app: FINAL_CUT })).toBe(expected);
});

test.each([
  { app: "us.zoom.xos", front: {}, expected: true },
  { app: "zoom.us.Zoom Video Meetings", front: {}, expected: true },
  { app: "com.squirrel.Discord.Discord", front: {}, expected: true },
  { app: SAFARI, front: { app: SAFARI, url: "https://meet.google.com/a" }, expected: true },
  { app: SAFARI, front: { app: SAFARI, url: "https://news.example/" }, expected: false },
  { app: SAFARI, front: { app: SAFARI }, expected: true },
  { app: SAFARI, front: { app: FINDER, url: "https://news.example/" }, expected: true },
  { app: FINDER, front: {}, expected: false },
])("a call is in front of $app showing $front: $expected", ({ app, front, expected }) => {
  expect(setUp({}, { front }).video.callInFront(app)).toBe(expected);
});

const kept = { editorTarget: () => ({ runId: "r1", recent: false }) };
test.each<{ name: string; lane?: Partial<EditingLane>; with?: Partial<RigOptions>; saw: string[] }>(
  [
    { name: "a new edit", saw: ["enter typed"] },
    { name: "a change to the kept edit", lane: kept, saw: ["revise r1"] },
    {
      name: "a change, but of an edit that was delivered elsewhere since",
      lane: { editorTarget: () => ({ runId: "r1", recent: true, overtaken: true }) },
      saw: ["enter typed"],
    },
    {
      name: "no change during a run",
      lane: kept,
      with: { isRunLive: () => true },
      saw: ["enter typed"],
    },
    { name: "switched off", lane: kept, with: { isVideoOn: () => false }, saw: ["card off"] },
    {
      name: "refused",
      lane: { enter: async () => ({ ok: false, line: "no" }) },
      saw: ["notice no"],
    },
  ],
)("a typed hand-off: $name", async ({ lane, with: options, saw }) => {
  const { video, calls, did } = setUp(lane, options);
  video.toVideoTeam("make my video shorter", { entry: "typed" });
  await clock.advance(0);
  expect([...calls, ...did]).toEqual(saw);
});

test.each([
  { words: "make it shorter", changes: "r1" },
  { words: "delete the clips", changes: null },
  { words: "make this more private", changes: null },
])("$words, said over the desktop, changes the kept edit: $changes", ({ words, changes }) => {
  const { video } = setUp({ editorTarget: () => ({ runId: "r1", recent: true }) });
  expect(video.keptEditFor(words, { app: FINDER })).toBe(changes);
});

test("a film from clips is a new request, also while an edit is kept", async () => {
  const { video, calls } = setUp({ editorTarget: () => ({ runId: "r1", recent: true }) });
  video.toVideoTeam("make a film from my clips", { entry: "typed" });
  await clock.advance(0);
  expect(calls).toEqual(["enter typed"]);
});

test("a spoken task that changes the kept edit is revised, not run", async () => {
  const recent = { editorTarget: () => ({ runId: "r1", recent: true }) };
  const { hear, calls } = setUp(recent, { front: { app: FINDER }, check: "DO" });
  expect((await hear("make it shorter")).at(-1)).toMatch(/^end video-team/);
  expect(calls).toEqual(["revise r1"]);
});

test.each([
  ["Shorten my video script", "com.microsoft.Word"],
  ["Cut the second paragraph of my video script", "com.microsoft.Word"],
  ["Tighten the ending of my film essay", "com.microsoft.Word"],
  ["Remove the part where I talk about my video", "com.apple.mail"],
  ["Shorten my film notes", "com.apple.Notes"],
  ["Make the edit button bigger", "com.microsoft.VSCode"],
  ["Add a title to the edit page", "com.microsoft.VSCode"],
])("“%s”, said over %s, changes no finished edit", async (words, app) => {
  const { hear, calls } = setUp(kept, { front: { app }, check: "DO" });
  await hear(words);
  expect(calls).toEqual([]);
});

test.each([
  { words: "make it two minutes long", live: ["r1"], saw: ["enter voice"] },
  { words: "make the window bigger", live: ["r1"], saw: [] },
  { words: "make it two minutes long", live: [], saw: [] },
])("$words, said over the desktop with the edits $live: $saw", async ({ words, live, saw }) => {
  const idle = { pending: null, editor: false, changing: false };
  const context = () => ({ ...idle, live, turnGate: live.length > 0 });
  const turn = async () => ({ handled: false });
  const { hear, calls } = setUp({ context, turn }, { front: { app: FINDER } });
  await hear(words);
  expect(calls).toEqual(saw);
});
