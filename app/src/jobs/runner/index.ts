/**
 * NAME     runner: plans, prices and runs video jobs
 * PURPOSE  A job survives a quit at any moment, and spends nothing without a yes to its price.
 * SCOPE    createJobRunner, for the composition root. The window and the editing lane share it.
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { changeStoryboard, findJob, reviseJob } from "./changes/revise.ts";
import { answerBroll, reconcile, resumeJob, stopJob } from "./changes/resume-and-stop.ts";
import { readSnapshot } from "./changes/snapshots.ts";
import { createContext } from "./context.ts";
import { cleanEvent } from "./events.ts";
import { jobView } from "./job-view.ts";
import { answerConfirm } from "./needs/confirm.ts";
import { answerBudget } from "./planning/budget-question.ts";
import { planVideo } from "./planning/plan.ts";
import { startJob } from "./planning/start.ts";
import { windowPathsRefused } from "./planning/window-paths.ts";
import { refused, type RunnerDeps } from "./types.ts";

export type JobRunner = ReturnType<typeof createJobRunner>;

export function createJobRunner(deps: RunnerDeps) {
  const runner = createContext({ ...deps, emit: (event) => deps.emit(cleanEvent(event)) });
  const recordOf = (given: unknown): UnknownRecord => (isRecord(given) ? given : {});
  return {
    ready: () => !("reason" in deps.backend()),
    planVideo: (params: unknown) => planVideo(runner, recordOf(params)),
    /** For a page, which may only name files that the user picked or dropped. */
    planForWindow: (params: unknown, issued: { has(path: unknown): boolean }) =>
      windowPathsRefused(recordOf(params), issued) ?? planVideo(runner, recordOf(params)),
    start: (given: unknown) => startJob(runner, given),
    resume: (given: unknown) => resumeJob(runner, given),
    revise: (given: unknown) => reviseJob(runner, given),
    storyOps: (given: unknown) => changeStoryboard(runner, given),
    brollAnswer: (given: unknown) => answerBroll(runner, given),
    budgetAnswer: (given: unknown) => answerBudget(runner, given),
    confirmAnswer: (given: unknown) => answerConfirm(runner, given),
    stop: (jobId: unknown) => stopJob(runner, jobId),
    async status(jobId: unknown) {
      const running = typeof jobId === "string" ? runner.active.get(jobId)?.record : undefined;
      const record = running ?? (await findJob(runner, jobId));
      return "error" in record ? refused(record.error) : { ok: true, job: jobView(record) };
    },
    transcript: (jobId: unknown) => readSnapshot(runner, jobId, "transcript"),
    timeline: (jobId: unknown) => readSnapshot(runner, jobId, "timeline"),
    active: () => [...runner.active.keys()],
    /** Before any job is offered to be carried on. */
    reconcile: () => reconcile(runner),
  };
}
