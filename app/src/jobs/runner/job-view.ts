/**
 * NAME     job-view: what the window and the lanes see of a job
 * PURPOSE  The engine's sealed state and the facts never leave the runner.
 */
import { isNumber, type UnknownRecord } from "#main/shared/values.ts";
import type { JobRecord } from "./types.ts";

export function jobView({ summary, ...record }: JobRecord): UnknownRecord {
  return {
    ...summary,
    jobId: record.id,
    title: summary.title ?? record.title,
    kind: summary.kind ?? record.kind,
    status: record.status,
    ...(record.reason !== undefined && { reason: record.reason }),
    spent: isNumber(summary.spent) ? summary.spent : 0,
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
