/**
 * NAME     job-view: what the job runner tells of an edit's job
 */
import type { JobView } from "#main/jobs/runner/job-view.ts";
import { answerOf, type Lane } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";

/** Null when the job can't be read. */
export async function jobOf(lane: Lane, { jobId }: EditRun): Promise<JobView | null> {
  const status = jobId ? await answerOf(() => lane.deps.jobs.status(jobId)) : null;
  return status?.ok ? status.job : null;
}
