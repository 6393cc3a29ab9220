/*
 * Drives the feed with hand-made app events and checks the tasks that come out in a real office
 * simulation. Events enter through the feed's methods, pass through a sink that forwards them to
 * the simulation, and are read back as lines of title, note and status. Time stands still unless a
 * test moves it, so durations and time limits are exact.
 */
import { expect, test } from "vitest";
import { TeamWorldFeed } from "./feed.ts";
import { createSim } from "./sim/index.ts";
import type { DeskCard, Sink } from "./sink.ts";

function open() {
  let now = 0;
  const sim = createSim({ hour: 10 });
  const cards = new Map<string, DeskCard>();
  const sink: Sink = {
    addTask: (task) => sim.addTask(task),
    updateTask: (id, patch) => sim.updateTask(id, patch),
    finishTask: (id, result) => sim.finishTask(id, result),
    dropTask: (id) => sim.dropTask(id),
    setRun: (runId, card) => cards.set(runId, card),
    dropRun: (runId) => cards.delete(runId),
  };
  const feed = TeamWorldFeed.create(sink, { now: () => now });
  // Moves the clock first and then ticks once, however long the wait, so the tick sees the full
  // time passed.
  const wait = (seconds: number) => {
    now += seconds * 1000;
    feed.tick();
  };
  const list = () =>
    sim.tasks().map(({ title, note, status }) => [title, note, status].join(" | "));
  return { feed, wait, list, sim, cards };
}

test("a recording is written down, and then its summary is written", () => {
  const { feed, wait, list } = open();
  feed.recording(true);
  // Ignored, since a recording is already running; a second task would show up in the list below.
  feed.recording(true);
  feed.recordingTitle("Weekly\n catch-up");
  // 3725 seconds are 1 hour, 2 minutes and 5 seconds, hence 1:02:05.
  wait(3725);
  expect(list()).toEqual(["Taking notes: Weekly catch-up | Recording 1:02:05 | assigned"]);
  feed.recording(false);
  feed.summaryReady();
  // Changes nothing: the call before it has already closed the summary.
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
  // Recording ids are built from the clock, so without this second the next recording would get
  // the first one's id.
  wait(1);
  feed.recording(false);
  if (after === "start") feed.recording(true);
  else wait(200);
  expect(list()[1]).toBe(`Writing the summary | ${note} | failed`);
});

test("a run of the agent counts its steps, and tells how it ended", () => {
  const { feed, list, sim } = open();
  // This run has not started yet, so its step is dropped.
  feed.agent({ phase: "step", key: "1", done: 1 });
  feed.agent({ phase: "running", key: "1", task: `Reply ${"x".repeat(200)}`, steps: 3 });
  feed.agent({ phase: "running", key: "2", task: "  ", steps: 0 });
  feed.agent({ phase: "step", key: "1", done: 2 });
  // The 206 characters are cut to 79 plus an ellipsis. A blank task gets the fallback title, and 0
  // steps become a null total.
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

test("a long job counts its stages, and tells what it waits for and why it stopped", () => {
  const { feed, list, sim } = open();
  const job = (type: string, more = {}) => feed.job({ type, jobId: "a", ...more });
  const counts = () => sim.tasks().map(({ done, total }) => `${done} of ${total}`);
  // Comes before job-start, so it must leave no trace in the counts.
  job("stage-done", { stageId: "x" });
  job("job-start", { title: "Index the archive", total: 4, eta: { p50_s: 150 } });
  expect(list()).toEqual(["Index the archive | About 3 min left | assigned"]);
  // The repeated x counts once, because finished stages are kept in a set.
  for (const stageId of ["x", "x", "y"]) job("stage-done", { stageId });
  expect(counts()).toEqual(["2 of 4"]);
  // Starting x again takes it out of the finished stages, which leaves only y.
  job("stage-start", { stageId: "x" });
  expect(counts()).toEqual(["1 of 4"]);
  // The event's own count of 9 wins over the stages, and is shown capped at the total of 4.
  job("stage-done", { stageId: "x", done: 9 });
  expect(counts()).toEqual(["4 of 4"]);
  job("budget-question");
  expect(list()[0]).toContain("Asking before spending more");
  job("job-stopped", { reason: "budget" });
  expect(list()).toEqual(["Index the archive | Stopped at the budget | failed"]);
});

test("a job that turns out to be an edit's leaves its desk to the team", () => {
  const { feed, sim, cards } = open();
  // At this point nothing links the job to an edit, so it gets an ordinary desk; the run below
  // names the same jobId.
  feed.job({ type: "job-start", jobId: "a", title: "A long task" });
  feed.videoTeam({
    type: "run",
    run: { runId: "r1", jobId: "a", state: "running", name: "Holiday" },
  });
  expect(sim.tasks().map(({ id }) => id)).toEqual(["video-1-director", "video-1-operator"]);
  expect([feed.videoJobOf("r1"), cards.get("r1")?.title]).toEqual(["a", "Editing Holiday"]);
});
