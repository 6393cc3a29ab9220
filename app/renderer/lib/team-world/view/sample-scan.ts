/**
 * NAME     sample-scan: a made-up task for judging the office during development
 * PURPOSE  Shows a long task from its start to its cheer in about a minute and a half.
 * SCOPE    runSampleScan
 */
import type { TaskSink } from "../sink.ts";

const STEP_MS = 1000;
const STEPS = 90;

export function runSampleScan(
  api: TaskSink,
  { title = "Sample: check a codebase", total = 10_000 } = {},
): void {
  const id = `sample-${Date.now()}`;
  api.addTask({ id, title, kind: "scan", total, note: "Sample" });
  const timer = setInterval(() => {
    const task = api.sim.task(id);
    if (!task || task.status === "done" || task.status === "failed") return clearInterval(timer);
    if (task.status !== "working") return;
    const done = Math.min(total, task.done + Math.round(total / STEPS));
    const found = Math.random() < 0.5 ? 1 + Math.floor(Math.random() * 4) : 0;
    api.updateTask(id, { done, issues: task.issues + found });
    if (done >= total) api.finishTask(id, { ok: true });
  }, STEP_MS);
}
