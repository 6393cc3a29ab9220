/**
 * NAME     events: what a job's stages tell the window and the lanes
 * SCOPE    eventsBetween two summaries
 */
import { type Stage, UNDER_WAY } from "#main/shared/video-wire.ts";
import type { Summary } from "./read-summary.ts";
import type { JobEvent, StageFacts } from "./types.ts";

/** A stage tells once that it has begun, finished, been skipped or failed. */
export function eventsBetween(
  jobId: string,
  earlier: Summary,
  later: Summary,
  at: number,
): JobEvent[] {
  const before = new Map((earlier.stages ?? []).map(({ id, status }) => [id, status]));
  const common = { jobId, done: later.done ?? 0, at };
  return (later.stages ?? []).flatMap((stage) => {
    const was = before.get(stage.id) ?? "pending";
    if (stage.status === was) return [];
    const { id: stageId, role, label } = stage;
    const facts = { ...common, stageId, ...(role && { role }), ...(label && { label }) };
    return eventOf(stage, UNDER_WAY.has(was), later, facts) ?? [];
  });
}

function eventOf(
  { status, attempts, cost, error }: Stage,
  wasUnderWay: boolean,
  { eta = null, spent = 0 }: Summary,
  facts: StageFacts,
): JobEvent | null {
  if (UNDER_WAY.has(status)) {
    return wasUnderWay ? null : { type: "stage-start", ...facts, attempt: attempts, eta };
  }
  if (status === "done") return { type: "stage-done", ...facts, cost, spent, eta };
  const why = error === undefined ? {} : { error };
  if (status === "skipped") return { type: "stage-skipped", ...facts, ...why, eta };
  return status === "failed" ? { type: "stage-failed", ...facts, ...why } : null;
}
