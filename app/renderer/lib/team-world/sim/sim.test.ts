/*
 * Drives the simulation through its public methods, in frames of a quarter second, and checks
 * tasks, Moxels and events from outside. `open` makes a sim at hour 10 with one task, and `live`
 * steps it on and gathers the event types. The seed is left at its default, so each run plays out
 * alike.
 */
import { expect, test } from "vitest";
import {
  CELEBRATE_S,
  createSim,
  KEEP_FINISHED,
  MIN_ACT_S,
  type Sim,
  type TaskFields,
} from "./index.ts";

/**
 * As long as the longest step the sim accepts; a larger one would be cut, and `live` would pass
 * less time than asked.
 */
const STEP_S = 0.25;
/** Longer than any walk. */
const A_WALK_S = 30;

function live(sim: Sim, seconds: number, hour = 10): string[] {
  const events = Array.from({ length: Math.ceil(seconds / STEP_S) }, () =>
    sim.step(STEP_S, { hour }),
  );
  return events.flat().map(({ type }) => type);
}
const open = (task: Partial<TaskFields> = {}) => {
  const sim = createSim({ hour: 10 });
  const { id } = sim.addTask({ title: "Reply to Priya", ...task });
  return {
    sim,
    id,
    task: () => sim.task(id),
    // Looks the Moxel up by its task, so it finds nobody once the Moxel is free. Tests that look
    // at it later keep the object beforehand.
    worker: () => sim.moxels().find(({ task: it }) => it === id),
  };
};

test("a task is worked on at a desk, cheered, and posted at the outbox", () => {
  const { sim, id, task, worker } = open();
  live(sim, A_WALK_S);
  expect([task()?.status, task()?.spot, worker()?.act]).toEqual(["working", "desk-3", "typing"]);
  const moxel = worker();
  sim.finishTask(id, { ok: true });
  expect(live(sim, CELEBRATE_S - 1)).toEqual(["celebrate"]); // raised between two steps
  expect(moxel?.act).toBe("cheer");
  expect(live(sim, A_WALK_S)).toEqual(["mail"]);
  expect([moxel?.mode, moxel?.task]).toEqual(["free", null]);
});

test.each([
  { end: { ok: false }, name: "a failure", events: [] },
  { end: { cheer: false }, name: "a quiet end", events: ["mail"] },
])("$name is not cheered", ({ end, events }) => {
  const { sim, id } = open();
  live(sim, A_WALK_S);
  sim.finishTask(id, end);
  expect(live(sim, A_WALK_S)).toEqual(events);
});

test.each(["finishTask", "dropTask"] as const)(
  "%s on the way to the desk frees the Moxel",
  (end) => {
    const { sim, id, worker } = open();
    live(sim, 1);
    const moxel = worker();
    expect(moxel?.mode).toBe("work");
    sim[end](id);
    expect([moxel?.mode, moxel?.task, live(sim, A_WALK_S)]).toEqual(["free", null, []]);
  },
);

test("a task that names a busy Moxel waits for it, and holds up nobody else", () => {
  const { sim, task } = open({ who: "coral" });
  const second = sim.addTask({ title: "Also for Coral", who: "coral" });
  const other = sim.addTask({ title: "For anyone" });
  expect([task()?.moxel, second.status, other.status]).toEqual(["coral", "waiting", "assigned"]);
  expect(other.moxel).not.toBe("coral");
});

test("tasks for anyone are taken in their order, also if a later one has a place", () => {
  const sim = createSim({ hour: 10 });
  // One scan more than can be placed. The notes could have the seat at meet-1 but must wait behind
  // the fifth scan.
  const scans = Array.from({ length: 5 }, () => sim.addTask({ title: "Scan", kind: "scan" }));
  const notes = sim.addTask({ title: "Notes", kind: "notes" });
  expect([...scans, notes].map(({ status }) => status)).toEqual([
    ...Array.from({ length: 4 }, () => "assigned"),
    "waiting",
    "waiting",
  ]);
  live(sim, A_WALK_S);
  sim.finishTask(scans[0]?.id ?? "");
  live(sim, A_WALK_S);
  expect([scans[4]?.status, notes.spot]).toEqual(["working", "meet-1"]);
});

test("a new activity shows once the last one has been seen", () => {
  const { sim, id, worker } = open();
  // Stops in the very step in which typing begins. Three seconds later it is still under the 4
  // that an activity must show; 1.5 more make 4.5.
  while (worker()?.act !== "typing") live(sim, STEP_S);
  sim.updateTask(id, { act: "pf-film" });
  live(sim, MIN_ACT_S - 1);
  expect(worker()?.act).toBe("typing");
  live(sim, 1.5);
  expect(worker()?.act).toBe("pf-film");
});

test("under reduced motion everyone is where they go", () => {
  const sim = createSim({ hour: 10, reduceMotion: true });
  expect(sim.addTask({ title: "Now" }).status).toBe("working");
});

test("only the newest finished tasks stay on the list, and every open one", () => {
  const { sim, task } = open();
  // Fifteen tasks end and 12 are kept, so 0, 1 and 2 go. The open task stays first, which puts 3
  // at index 1.
  for (let i = 0; i < KEEP_FINISHED + 3; i++) sim.finishTask(sim.addTask({ title: `${i}` }).id);
  expect([task()?.title, sim.tasks()[1]?.title]).toEqual(["Reply to Priya", "3"]);
});

test("all day long each holds a place of its own", () => {
  const sim = createSim({ hour: 0 });
  for (let hour = 0; hour < 24; hour += 0.05) {
    live(sim, 10, hour);
    const held = sim.moxels().map(({ spot }) => spot);
    expect(new Set(held).size).toBe(5);
    // Five different values could still include one null, so this is checked apart.
    expect(held).not.toContain(null);
  }
});
