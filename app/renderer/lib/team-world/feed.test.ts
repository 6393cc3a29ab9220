import { expect, test } from "vitest";
import { TeamWorldFeed } from "./feed.ts";
import { createSim } from "./sim/index.ts";

function open() {
  let now = 0;
  const sim = createSim({ hour: 10 });
  const feed = TeamWorldFeed.create(sim, { now: () => now });
  const wait = (seconds: number) => {
    now += seconds * 1000;
    feed.tick();
  };
  const list = () =>
    sim.tasks().map(({ title, note, status }) => [title, note, status].join(" | "));
  return { feed, wait, list, sim };
}

test("a recording is written down, and then its summary is written", () => {
  const { feed, wait, list } = open();
  feed.recording(true);
  feed.recording(true);
  feed.recordingTitle("Weekly\n catch-up");
  wait(3725);
  expect(list()).toEqual(["Taking notes: Weekly catch-up | Recording 1:02:05 | assigned"]);
  feed.recording(false);
  feed.summaryReady();
  feed.summaryReady(false);
  expect(list()).toEqual([
    "Taking notes: Weekly catch-up | Recorded 1:02:05 | done",
    "Writing the summary |  | done",
  ]);
});

test.each([
  { name: "the next recording starts", note: "A new recording started", after: "start" },
  { name: "none comes", note: "No summary this time", after: "wait" },
])("nobody goes on writing a summary when $name", ({ note, after }) => {
  const { feed, wait, list } = open();
  feed.recording(true);
  wait(1);
  feed.recording(false);
  if (after === "start") feed.recording(true);
  else wait(200);
  expect(list()[1]).toBe(`Writing the summary | ${note} | failed`);
});

test("a run of the agent counts its steps, and tells how it ended", () => {
  const { feed, list, sim } = open();
  feed.agent({ phase: "step", key: "1", done: 1 });
  feed.agent({ phase: "running", key: "1", task: `Reply ${"x".repeat(200)}`, steps: 3 });
  feed.agent({ phase: "running", key: "2", task: "  ", steps: 0 });
  feed.agent({ phase: "step", key: "1", done: 2 });
  expect(sim.tasks().map(({ title, done, total }) => [title.length, done, total])).toEqual([
    [80, 2, 3],
    ["A task for Moxel".length, 0, null],
  ]);
  feed.agent({ phase: "done", key: "1", ok: false, reason: "stopped" });
  feed.agent({ phase: "done", key: "2", ok: true });
  expect(list().map((it) => it.split(" | ").slice(1).join())).toEqual([
    "You stopped it,failed",
    ",done",
  ]);
});
