/**
 * NAME     job-signal: reduces a video job's event to what the character may know
 * PURPOSE  Moxel follows a job's progress, but its names, paths and texts never leave the main process.
 * SCOPE    Exports readJobSignal, for the resident feed.
 */
import type { JobSignal } from "#bridge/types/resident.ts";
import { isCount, isRecord } from "#main/shared/values.ts";

const RUN_ID = /^[a-z0-9][\w.:-]{0,127}$/i;
const STATE = /^[a-z][a-z0-9-]{0,39}$/;
const STAGE_ID = /^[a-z0-9][a-z0-9-]{0,47}$/;
const STAGE_STEPS = new Map([
  ["stage-start", "start"],
  ["stage-done", "done"],
  ["stage-skipped", "skipped"],
  ["stage-failed", "failed"],
] as const);

export type JobStream = "editing:event" | "jobs:event";

/** Returns null for an event with nothing to show. */
export function readJobSignal(stream: JobStream, event: unknown): JobSignal | null {
  if (!isRecord(event)) return null;
  return stream === "jobs:event" ? stageOf(event) : editOf(event);
}

type Event = Readonly<Record<string, unknown>>;

function stageOf({ type, jobId, stageId }: Event): JobSignal | null {
  const step = [...STAGE_STEPS].find(([name]) => name === type)?.[1];
  if (!step || !fits(jobId, RUN_ID) || !fits(stageId, STAGE_ID)) return null;
  return { kind: "stage", jobId, stage: { id: stageId, step } };
}

function editOf({ type, runId, state, from, done, total, gaps, movie }: Event): JobSignal | null {
  if (!fits(runId, RUN_ID)) return null;
  switch (type) {
    case "state":
      if (!fits(state, STATE)) return null;
      return { kind: "state", runId, state, ...(fits(from, STATE) && { from }) };
    case "progress":
      if (!isCount(done) || !isCount(total) || total === 0) return null;
      return { kind: "progress", runId, done: Math.min(done, total), total };
    case "delivered": {
      const hasGaps = Array.isArray(gaps) && gaps.length > 0;
      const rest = { gaps: hasGaps, movie: !!movie, ...(fits(state, STATE) && { state }) };
      return { kind: "delivered", runId, ...rest };
    }
    default:
      return null;
  }
}

function fits(value: unknown, form: RegExp): value is string {
  return typeof value === "string" && form.test(value);
}
