/**
 * NAME     office-queue: keeps what happened until the office is first opened
 * PURPOSE  A recording that began before the user looks is already being worked on when they do.
 * SCOPE    createOfficeQueue
 * NOTES    Many users never open the office, so what it would no longer show is not kept either.
 */
import { attempt } from "#page/lib/common/attempt.ts";
import type { Sink } from "#page/lib/team-world/sink.ts";
import { KEEP_FINISHED, type TaskPatch } from "#page/lib/team-world/sim/index.ts";

export interface OfficeQueue extends Sink {
  /** Hands over what was kept, in its order, and everything from now on. */
  open(office: Sink): void;
  /** Takes away everything that was ever handed over. */
  clear(): void;
}

interface Kept {
  /** The task or the run that it is about. */
  id: string | undefined;
  tell: (to: Sink) => void;
  /** Set for an update, which a later one may still add to. */
  patch?: TaskPatch;
}

export function createOfficeQueue(): OfficeQueue {
  let office: Sink | null = null;
  let kept: Kept[] = [];
  const finished: string[] = [];
  const tasks = new Set<string>();
  const runs = new Set<string>();

  const pass = (id: string | undefined, tell: Kept["tell"]) => {
    if (office) tell(office);
    else kept.push({ id, tell });
  };
  const drop = (id: string, tell: Kept["tell"]) => {
    if (office) tell(office);
    else kept = kept.filter((one) => one.id !== id);
  };
  const queue: OfficeQueue = {
    addTask(task) {
      if (task.id !== undefined) tasks.add(task.id);
      pass(task.id, (to) => to.addTask(task));
    },
    finishTask(id, result) {
      pass(id, (to) => to.finishTask(id, result));
      if (office) return;
      finished.push(id);
      const oldest = finished.length > KEEP_FINISHED && finished.shift();
      if (oldest) kept = kept.filter((one) => one.id !== oldest);
    },
    dropTask: (id) => drop(id, (to) => to.dropTask(id)),
    setRun(runId, card) {
      runs.add(runId);
      const before = office ? undefined : kept.find(({ id }) => id === runId);
      if (before) before.tell = (to) => to.setRun(runId, card);
      else pass(runId, (to) => to.setRun(runId, card));
    },
    dropRun: (runId) => drop(runId, (to) => to.dropRun(runId)),
    updateTask(id, patch) {
      if (office) return office.updateTask(id, patch);
      // A long recording updates its task every second.
      const last = kept.at(-1);
      if (last?.patch && last.id === id) return Object.assign(last.patch, patch);
      const merged = { ...patch };
      return kept.push({ id, patch: merged, tell: (to) => to.updateTask(id, merged) });
    },
    open(opened) {
      office = opened;
      for (const { tell } of kept.splice(0)) attempt(() => tell(opened));
    },
    clear() {
      for (const id of tasks) queue.dropTask(id);
      for (const runId of runs) queue.dropRun(runId);
      for (const known of [tasks, runs]) known.clear();
      finished.length = 0;
    },
  };
  return queue;
}
