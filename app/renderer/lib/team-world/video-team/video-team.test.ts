import { expect, test } from "vitest";
import { view } from "#main/editing/lane/run/run-view.ts";
import { createSim } from "../sim/index.ts";
import type { DeskCard, TeamOptions } from "../sink.ts";
import { TeamWorldVideoTeam } from "./index.ts";
import type { DeskAction } from "./run-words.ts";

function open(options: TeamOptions = {}) {
  const sim = createSim({ hour: 10 });
  const cards = new Map<string, DeskCard>();
  const dropped: string[] = [];
  const team = TeamWorldVideoTeam.create(
    {
      addTask: (task) => sim.addTask(task),
      updateTask: (id, patch) => sim.updateTask(id, patch),
      finishTask: (id, result) => sim.finishTask(id, result),
      dropTask: (id) => (dropped.push(id), sim.dropTask(id)),
      setRun: (runId, card) => cards.set(runId, card),
      dropRun: (runId) => cards.delete(runId),
    },
    options,
  );
  const run = (state: string, more = {}) =>
    team.videoTeam({
      type: "run",
      run: { runId: "r1", jobId: "j1", name: "Holiday", state, ...more },
    });
  const stages = (list: Record<string, string>, more = {}) =>
    team.videoTeam({
      type: "summary",
      jobId: "j1",
      summary: { stages: Object.entries(list).map(([id, status]) => ({ id, status })), ...more },
    });
  const tasks = () =>
    Object.fromEntries(
      sim.tasks().map(({ id, title, note, done, total, status }) => {
        const isOver = status === "done" || status === "failed";
        const count = total === null ? "" : ` ${done}/${total}`;
        return [
          id.replace("video-1-", ""),
          `${title}${count} | ${note}${isOver ? ` | ${status}` : ""}`,
        ];
      }),
    );
  return { team, sim, cards, dropped, run, stages, tasks };
}
const actionsOf = (card?: DeskCard): DeskAction[] => card?.actions.map(({ id }) => id) ?? [];

test("the desks take their stages, wait for each other and hand over", () => {
  const { run, stages, tasks } = open();
  run("awaiting-approval");
  expect(Object.keys(tasks())).toEqual(["director"]);
  run("running", { eta_s: 150 });
  stages({
    listen: "done",
    cameras: "running",
    analyse: "pending",
    draft: "pending",
    level: "pending",
    review: "pending",
  });
  expect(tasks()).toEqual({
    director: "Editing Holiday 1/6 | About 3 min left",
    analyst: "Lining up the cameras 1/3 | ",
    editor: "Cutting the video 0/1 | Waiting on Coral's notes on the recording",
    stylist: "Captions, sound and looks 0/1 | Waiting on Yellow's cut",
    operator: "Getting Final Cut ready | Waiting on Coral's checklist",
  });
  stages({
    listen: "done",
    cameras: "done",
    analyse: "failed",
    draft: "running",
    level: "pending",
  });
  expect(tasks()).toMatchObject({
    analyst: "Lining up the cameras 3/3 | Notes on the recording handed to Yellow | done",
    editor: "Cutting pauses and retakes 0/1 | ",
  });
});

test("work that the review sends back opens a new task that says why", () => {
  const { run, stages, tasks } = open();
  run("running");
  stages({ draft: "running", review: "pending" });
  stages({ draft: "done", review: "running" });
  stages(
    { draft: "running", review: "failed" },
    { review: { pass: false, failures: [{ stage: "draft", why: "the ending\nis cut off" }] } },
  );
  expect(tasks()).toMatchObject({
    reviewer: "Reviewing the cut 1/1 | Checked | done",
    "editor-2": "Cutting pauses and retakes 0/1 | Reviewer asked: the ending is cut off",
  });
});

test.each([
  {
    state: "interrupted",
    editor: "Paused | failed",
    director: "Paused",
    actions: "carry-on stop what",
  },
  {
    state: "delivered",
    movie: "a.mov",
    editor: "Done | done",
    director: "Delivered | done",
    actions: "open-movie changes what",
  },
  {
    state: "failed",
    reason: "failed",
    editor: "It did not finish | failed",
    director: "It did not finish | failed",
    actions: "carry-on what",
  },
  {
    state: "stopped",
    reason: "budget",
    editor: "Stopped at the budget | failed",
    director: "Stopped at the budget | failed",
    actions: "what",
  },
  {
    state: "budget",
    more: 4,
    editor: "",
    director: "Asking before spending 12 more credits",
    actions: "approve-more stop what",
  },
  {
    state: "budget",
    more: null,
    editor: "",
    director: "Asking before spending more",
    actions: "stop what",
  },
])(
  "an edit that is $state ($more)",
  ({ state, reason, movie, more, editor, director, actions }) => {
    const { run, stages, tasks, cards } = open();
    run("running");
    stages({ draft: "running" });
    run(state, { reason: reason ?? null, delivery: { movie }, more });
    expect(tasks()).toMatchObject({
      editor: expect.stringMatching(new RegExp(`\\| ${editor.replace("|", "\\|")}$`)),
      director: expect.stringMatching(new RegExp(`\\| ${director.replace("|", "\\|")}$`)),
    });
    expect(actionsOf(cards.get("r1")).join(" ")).toBe(actions);
  },
);

test("the card of a failed edit says why, and that of one that asks again names only the new amount", () => {
  const { team, run, cards } = open();
  run("budget", { more: 4 });
  team.videoTeam({ type: "state", runId: "r1", state: "running" });
  team.videoTeam({ type: "state", runId: "r1", state: "budget" });
  expect(cards.get("r1")?.line).toBe("Asking before spending more");
  run("failed", { reason: "failed", failWhy: "there's no internet connection" });
  expect(cards.get("r1")?.line).toBe("It did not finish: there's no internet connection");
  run("failed", { reason: "no-plan" });
  expect(cards.get("r1")?.line).toBe("It did not finish");
});

test("a job that is heard of before its run keeps its stages", () => {
  const { team, run, tasks, dropped, cards } = open();
  team.videoTeam({ type: "stage-done", jobId: "j1", lane: "video", stageId: "listen" });
  team.videoTeam({ type: "stage-start", jobId: "j1", lane: "video", stageId: "draft" });
  expect([Object.keys(tasks()), cards.size]).toEqual([["operator", "editor"], 0]);
  run("running");
  expect(dropped).toEqual(["video-1-operator", "video-1-editor"]);
  expect(team.state()).toEqual([
    { key: "r1", runId: "r1", jobId: "j1", open: ["director", "editor", "operator"] },
  ]);
});

test("a change belongs to the new version, whatever is read of the delivered one", () => {
  const { team, run, cards } = open();
  run("delivered", { revision: 1 });
  run("running", { runId: "r2", revision: 2 });
  run("delivered", { revision: 1 });
  team.videoTeam({ type: "stage-start", jobId: "j1", stageId: "draft" });
  expect(team.state().map(({ key, open: tasks }) => [key, tasks.length])).toEqual([
    ["r1", 0],
    ["r2", 3],
  ]);
  for (const runId of ["r3", "r4", "r5", "r6"]) run("delivered", { runId, jobId: runId });
  expect([...cards.keys()]).toEqual(["r2", "r3", "r4", "r5", "r6"]);
});

test("buttons that the app cannot carry out are not shown, and the story is told when asked for", () => {
  const { team, run, cards } = open({ can: (action) => action === "what" });
  run("delivered");
  expect(actionsOf(cards.get("r1"))).toEqual(["what"]);
  const records = [
    { type: "plan", stages: 1 },
    { type: "transition", from: "awaiting-approval", to: "running", via: "voice" },
    null,
    { type: "answer" },
    { type: "answer" },
    { type: "constructor" },
    { type: "file", file: { name: "a\nb.srt" } },
    { type: "stop", reason: "quit" },
  ];
  team.videoTeam({ type: "audit", runId: "r1", records });
  expect(cards.get("r1")?.story).toEqual([
    "Turquoise planned 1 step",
    "You approved the plan out loud",
    "You answered",
    "Yellow wrote a b.srt",
    "It stopped: Ottervale was closed",
  ]);
  team.videoTeam({ type: "audit", runId: "r1", records: [], unavailable: true });
  expect(cards.get("r1")?.story).toEqual(["The team’s record can’t be read right now"]);
});

test("with life on, a Moxel acts out its stage, and asks instead while the edit waits", () => {
  let life = true;
  const { run, stages, sim } = open({ life: () => life });
  const act = () => sim.task("video-1-editor")?.act;
  run("running");
  stages({ draft: "running" });
  expect(act()).toBe("pf-cut");
  run("asking");
  expect(act()).toBe("pf-ask");
  life = false;
  run("running");
  expect(act()).toBeNull();
});

/** Everything that the office says while an edit for that editor is taken into it. */
function saidOf(editor: "finalcut" | "premiere" | "resolve"): string {
  const sim = createSim({ hour: 10 });
  const said: string[] = [];
  const team = TeamWorldVideoTeam.create({
    addTask: (task) => said.push(task.title, task.note ?? ""),
    updateTask: (_id, { title = "", note }) => said.push(title, note ?? ""),
    finishTask: (id, result) => sim.finishTask(id, result),
    dropTask: (id) => sim.dropTask(id),
    setRun: (_runId, card) => said.push(card.line),
    dropRun: () => {},
  });
  for (const state of ["running", "importing", "rendering"] as const) {
    const run = view({
      v: 1,
      id: "r1",
      entry: "voice",
      state,
      createdAt: 1,
      updatedAt: 1,
      name: "Holiday",
      jobId: "j1",
      jobDone: false,
      approval: null,
      editor,
      project: "Holiday (Ottervale r1)",
    });
    team.videoTeam({ type: "run", run });
  }
  return said.filter(Boolean).join("\n");
}

test("the office names the editor that an edit is made for", () => {
  expect(saidOf("finalcut")).toContain("Final Cut");
  expect(saidOf("premiere")).not.toContain("Final Cut");
  expect(saidOf("resolve")).not.toContain("Final Cut");
});
