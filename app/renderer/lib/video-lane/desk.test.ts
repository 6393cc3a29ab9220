import { expect, test, vi } from "vitest";
import { TeamWorldFeed } from "../team-world/feed.ts";
import type { DeskCard } from "../team-world/sink.ts";
import { createSim } from "../team-world/sim/index.ts";
import { type EditingCalls, VideoDesk } from "./desk.ts";

const REFUSED = { ok: false, error: "unavailable" };

function open(calls: Partial<EditingCalls> = {}) {
  const sim = createSim({ hour: 10 });
  const cards = new Map<string, DeskCard>();
  const feed = TeamWorldFeed.create({
    addTask: (task) => sim.addTask(task),
    updateTask: (id, patch) => sim.updateTask(id, patch),
    finishTask: (id, result) => sim.finishTask(id, result),
    dropTask: (id) => sim.dropTask(id),
    setRun: (runId, card) => cards.set(runId, card),
    dropRun: (runId) => cards.delete(runId),
  });
  const refuse = async () => REFUSED;
  const editing = {
    list: refuse,
    status: refuse,
    stop: refuse,
    resume: refuse,
    budgetAnswer: refuse,
    openMovie: refuse,
    revise: refuse,
    audit: refuse,
    ...calls,
  };
  const job = { stages: [{ id: "draft", status: "running" }] };
  const jobs = { status: vi.fn<() => Promise<unknown>>(async () => ({ ok: true, job })) };
  return { desk: new VideoDesk({ editing, jobs, feed }), feed, sim, cards, jobs };
}
const running = { runId: "r1", jobId: "j1", state: "running", name: "Holiday" };

test("a burst of events reads the edit once more, and its job with it", async () => {
  const answers = [{ ...running, name: "Old" }, running];
  const status = vi.fn<EditingCalls["status"]>(async () => ({ ok: true, run: answers.shift() }));
  const { desk, sim, cards, jobs } = open({ status });
  for (let i = 0; i < 3; i++) desk.editingEvent({ type: "state", runId: "r1", state: "running" });
  await vi.waitFor(() =>
    expect(sim.task("video-1-editor")?.title).toBe("Cutting pauses and retakes"),
  );
  expect([status.mock.calls.length, jobs.status.mock.calls.length]).toEqual([2, 1]);
  expect(cards.get("r1")?.title).toBe("Editing Holiday");
});

test("edits that the lane already holds are shown, and a refused read changes nothing", async () => {
  const list = async () => ({
    ok: true,
    runs: [running, null, { runId: "r0", state: "delivered" }],
  });
  const { desk, cards } = open({ list });
  desk.editingEvent({ type: "runs-read" });
  await desk.readRun("r1");
  expect([...cards.values()].map(({ runId, state }) => [runId, state])).toEqual([
    ["r0", "delivered"],
    ["r1", "running"],
  ]);
});

test("a change is sent in one line, never without words, and a refusal keeps its reason", async () => {
  const revise = vi.fn<EditingCalls["revise"]>(async () => REFUSED);
  const { desk } = open({ revise });
  await desk.action("r1", "changes", " \n ");
  expect(await desk.action("r1", "changes", `a\n\nb${"c".repeat(1996)}👍`)).toEqual(REFUSED);
  await desk.action("r.1", "changes", "no such run");
  expect(revise.mock.calls).toEqual([[{ runId: "r1", words: `a b${"c".repeat(1996)}` }]]);
});

test.each([
  { answer: REFUSED, story: ["The team’s record can’t be read right now"] },
  { answer: { ok: true, records: [] }, story: ["Nothing is recorded for this edit yet"] },
  { answer: { ok: true, records: [{ type: "answer" }] }, story: ["You answered"] },
])("the story is told: $story", async ({ answer, story }) => {
  const { desk, feed, cards } = open({ audit: async () => answer });
  feed.videoTeam({ type: "run", run: running });
  await desk.action("r1", "what");
  expect(cards.get("r1")?.story).toEqual(story);
});
