/**
 * NAME     job-view: what the window and the lanes see of a job
 * PURPOSE  The engine's sealed state and the facts never leave the runner.
 */
import type { JobSummary } from "#main/shared/video-wire.ts";
import type { Summary } from "./read-summary.ts";
import type { BrollGate, JobRecord, JobStatus } from "./types.ts";

type Always = "title" | "kind" | "spent" | "budget" | "stages" | "eta" | "open";
export interface JobView extends Omit<Summary, Always>, Pick<JobSummary, Exclude<Always, "open">> {
  jobId: string;
  status: JobStatus;
  reason?: string;
  /** What the job has written, by full paths. */
  files: string[];
  open: string | null;
  /** The cutaways that wait for the user's answer. */
  broll?: BrollGate;
  noBroll?: true;
}

export function jobView({ summary, ...record }: JobRecord): JobView {
  return {
    ...summary,
    jobId: record.id,
    title: summary.title ?? record.title,
    kind: summary.kind ?? record.kind,
    status: record.status,
    ...(record.reason !== undefined && { reason: record.reason }),
    spent: summary.spent ?? 0,
    budget: summary.budget ?? record.budget,
    stages: summary.stages ?? [],
    eta: summary.eta ?? null,
    files: record.written.map(({ path }) => path),
    open: summary.open ?? null,
    ...(record.brollGate && { broll: record.brollGate }),
    // The user's own footage was asked for, and gave nothing to choose from.
    ...(record.status === "done" && record.broll && !record.brollChoice && { noBroll: true }),
  };
}
