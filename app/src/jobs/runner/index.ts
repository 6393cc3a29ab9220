/**
 * NAME     runner: plans, prices and runs video jobs
 * PURPOSE  A job survives a quit at any moment, and spends nothing without a yes to its price.
 * SCOPE    createJobRunner, for the composition root. The window and the editing lane share it.
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { onStoryOps, findJob, onRevise } from "./changes/revise.ts";
import { onBrollAnswer, reconciled, onResume, onStop } from "./changes/resume-and-stop.ts";
import { readSnapshot } from "./changes/snapshots.ts";
import { createContext } from "./context.ts";
import { cleanEvent } from "./events.ts";
import { jobView } from "./job-view.ts";
import { onConfirmAnswer } from "./needs/confirm.ts";
import { onBudgetAnswer } from "./planning/budget-question.ts";
import { onPlanVideo } from "./planning/plan.ts";
import { onStart } from "./planning/start.ts";
import { windowPathsRefused } from "./planning/window-paths.ts";
import { refused, type RunnerDeps } from "./types.ts";

export type JobRunner = ReturnType<typeof createJobRunner>;

export function createJobRunner(deps: RunnerDeps) {
  const runner = createContext({ ...deps, emit: (event) => deps.emit(cleanEvent(event)) });
  const recordOf = (given: unknown): UnknownRecord => (isRecord(given) ? given : {});
  return {
    ready: () => !("reason" in deps.backendNow()),
    planVideo: (params: unknown) => onPlanVideo(runner, recordOf(params)),
    /** For a page, which may only name files that the user picked or dropped. */
    planForWindow: (params: unknown, issued: { has(path: unknown): boolean }) =>
      windowPathsRefused(recordOf(params), issued) ?? onPlanVideo(runner, recordOf(params)),
    start: (given: unknown) => onStart(runner, given),
    resume: (given: unknown) => onResume(runner, given),
    revise: (given: unknown) => onRevise(runner, given),
    storyOps: (given: unknown) => onStoryOps(runner, given),
    brollAnswer: (given: unknown) => onBrollAnswer(runner, given),
    budgetAnswer: (given: unknown) => onBudgetAnswer(runner, given),
    confirmAnswer: (given: unknown) => onConfirmAnswer(runner, given),
    stop: (jobId: unknown) => onStop(runner, jobId),
    async status(jobId: unknown) {
      const running = typeof jobId === "string" ? runner.active.get(jobId)?.record : undefined;
      const record = running ?? (await findJob(runner, jobId));
      return "error" in record ? refused(record.error) : { ok: true, job: jobView(record) };
    },
    transcript: (jobId: unknown) => readSnapshot(runner, jobId, "transcript"),
    timeline: (jobId: unknown) => readSnapshot(runner, jobId, "timeline"),
    active: () => [...runner.active.keys()],
    /** Before any job is offered to be carried on. */
    reconciled: () => reconciled(runner),
  };
}
