/**
 * NAME     office-queue: keeps what happened until the office is first opened
 * PURPOSE  A recording that began before the user looks is already being worked on when they do.
 * SCOPE    createOfficeQueue
 */
import { attempt } from "#page/lib/common/attempt.ts";
import type { Sink } from "#page/lib/team-world/sink.ts";
import type { TaskPatch } from "#page/lib/team-world/sim/index.ts";

export interface OfficeQueue extends Sink {
  /** Hands over what was kept, in its order, and everything from now on. */
  open(office: Sink): void;
}

export function createOfficeQueue(): OfficeQueue {
  let office: Sink | null = null;
  const kept: { id: string | null; patch: TaskPatch; tell: (to: Sink) => void }[] = [];
  const pass = (tell: (to: Sink) => void) => {
    if (office) tell(office);
    else kept.push({ id: null, patch: {}, tell });
  };
  return {
    addTask: (task) => pass((to) => to.addTask(task)),
    finishTask: (id, result) => pass((to) => to.finishTask(id, result)),
    dropTask: (id) => pass((to) => to.dropTask(id)),
    setRun: (runId, card) => pass((to) => to.setRun(runId, card)),
    dropRun: (runId) => pass((to) => to.dropRun(runId)),
    updateTask(id, patch) {
      if (office) return office.updateTask(id, patch);
      // A long recording updates its task every second.
      const last = kept.at(-1);
      if (last?.id === id) return Object.assign(last.patch, patch);
      const merged = { ...patch };
      return kept.push({ id, patch: merged, tell: (to) => to.updateTask(id, merged) });
    },
    open(opened) {
      office = opened;
      for (const { tell } of kept.splice(0)) attempt(() => tell(opened));
    },
  };
}
