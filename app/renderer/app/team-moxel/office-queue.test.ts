/*
 * Feeds the same events to an open office and to a queue, then opens the queue into a second
 * office and compares the two. The queue may leave out what would no longer show, but both offices
 * must end up alike.
 */
import { expect, test } from "vitest";
import type { Sink } from "#page/lib/team-world/sink.ts";
import { TeamWorldSim } from "#page/lib/team-world/sim/index.ts";
import { createOfficeQueue } from "./office-queue.ts";

test("an office that opens late shows the same tasks, though older ones were not kept", () => {
  const seen = TeamWorldSim.createSim();
  const late = TeamWorldSim.createSim();
  const queue = createOfficeQueue();
  let kept = 0;
  const counting = (sim: typeof late): Sink => ({
    addTask: (task) => (kept++, sim.addTask(task)),
    updateTask: (id, patch) => (kept++, sim.updateTask(id, patch)),
    finishTask: (id, result) => (kept++, sim.finishTask(id, result)),
    dropTask: (id) => (kept++, sim.dropTask(id)),
    setRun: () => kept++,
    dropRun: () => kept++,
  });
  for (const office of [counting(seen), queue])
    for (let day = 0; day < 100; day++) {
      office.addTask({ id: `notes-${day}`, title: "Taking notes" });
      for (let second = 0; second < 5; second++)
        office.updateTask(`notes-${day}`, { note: `Recording 0:0${second}` });
      if (day < 98) office.finishTask(`notes-${day}`, { ok: true });
      else if (day === 98) office.dropTask(`notes-${day}`);
    }
  // Forgets the calls of the first office, so that only the replay is counted: 699 calls went into
  // the queue, and fewer than 50 may come out.
  kept = 0;
  queue.open(counting(late));
  const shown = (sim: typeof late) => sim.tasks().map(({ id, note, status }) => [id, note, status]);
  expect(shown(late)).toEqual(shown(seen));
  expect(kept).toBeLessThan(50);
});
