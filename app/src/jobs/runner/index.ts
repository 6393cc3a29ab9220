/**
 * NAME     runner: plans, prices and runs video jobs
 * PURPOSE  A job survives a quit at any moment, and spends nothing without a yes to its price.
 * SCOPE    createJobRunner, for the composition root. The window and the editing lane share it.
 */
import { isRecord } from "#main/shared/values.ts";
import { type Change, findJob, onRevise, onStoryOps, type ReviseJob } from "./changes/revise.ts";
import {
  type BrollAnswer,
  onBrollAnswer,
  onResume,
  onStop,
  reconciled,
} from "./changes/resume-and-stop.ts";
import { readSnapshot } from "./changes/snapshots.ts";
import { createContext } from "./context.ts";
import { jobView, type JobView } from "./job-view.ts";
import { type ConfirmAnswer, onConfirmAnswer } from "./needs/confirm.ts";
import { type BudgetAnswer, onBudgetAnswer } from "./planning/budget-question.ts";
import { onPlanVideo, type Planned } from "./planning/plan.ts";
import { onStart, type StartJob } from "./planning/start.ts";
import { windowPathsRefused } from "./planning/window-paths.ts";
import { type PlanJob, refused, type Refused, type RunnerDeps, type Yes } from "./types.ts";

export type JobRunner = ReturnType<typeof createJobRunner>;

export function createJobRunner(deps: RunnerDeps) {
  const runner = createContext(deps);
  return {
    ready: () => !("reason" in deps.backendNow()),
    planVideo: (params: PlanJob): Promise<Planned> => onPlanVideo(runner, { ...params }),
    /** For a page, which may only name files that the user picked or dropped. */
    planForWindow(given: unknown, issued: { has(path: unknown): boolean }) {
      const params = isRecord(given) ? given : {};
      return windowPathsRefused(params, issued) ?? onPlanVideo(runner, params);
    },
    start: (start: StartJob) => onStart(runner, start),
    resume: (resume: { jobId: string; via: Yes }) => onResume(runner, resume),
    revise: (change: ReviseJob) => onRevise(runner, change),
    storyOps: (change: { jobId: string } & Change) => onStoryOps(runner, change),
    brollAnswer: (answer: BrollAnswer) => onBrollAnswer(runner, answer),
    budgetAnswer: (answer: BudgetAnswer) => onBudgetAnswer(runner, answer),
    confirmAnswer: (answer: ConfirmAnswer) => onConfirmAnswer(runner, answer),
    stop: (jobId: string) => onStop(runner, jobId),
    async status(jobId: string): Promise<{ ok: true; job: JobView } | Refused> {
      const running = runner.active.get(jobId)?.record;
      const record = running ?? (await findJob(runner, jobId));
      return "error" in record ? refused(record.error) : { ok: true, job: jobView(record) };
    },
    transcript: (jobId: string) => readSnapshot(runner, jobId, "transcript"),
    timeline: (jobId: string) => readSnapshot(runner, jobId, "timeline"),
    active: () => [...runner.active.keys()],
    /** Before any job is offered to be carried on. */
    reconciled: () => reconciled(runner),
  };
}
