/**
 * NAME     events: what a running job tells the window and the lanes
 * SCOPE    eventsBetween two summaries, and cleanEvent for everything that leaves the runner
 */
import { isRecord, toText, type UnknownRecord } from "#main/shared/values.ts";
import { type JobSummary, type Stage, UNDER_WAY } from "#main/shared/video-wire.ts";
import type { JobEvent } from "./types.ts";

const MAX_TEXT = 300;
const MAX_FAILURES = 10;
const EVENT_KEYS = [
  "title",
  "total",
  "done",
  "eta",
  "budget",
  "spent",
  "stageId",
  "role",
  "label",
  "at",
  "attempt",
  "cost",
  "error",
  "needed",
  "gate",
  "reason",
  "code",
  "during",
  "replan",
  "review",
  "failures",
  "question",
] as const;
const QUESTION_KEYS = ["id", "ask", "why", "stageId"] as const;

/** Lets only known fields through, and no long text. */
export function cleanEvent(event: JobEvent): JobEvent {
  const clean: UnknownRecord = {};
  for (const key of EVENT_KEYS) {
    const value = event[key];
    if (value === undefined) continue;
    if (key === "failures") clean[key] = failuresOf(value);
    else if (key === "question") clean[key] = questionOf(value);
    else clean[key] = typeof value === "string" ? value.slice(0, MAX_TEXT) : value;
  }
  return { ...clean, type: event.type, jobId: event.jobId };
}

function failuresOf(value: unknown): UnknownRecord[] {
  return (Array.isArray(value) ? value : []).slice(0, MAX_FAILURES).map((failure: unknown) => {
    const { stage, why } = isRecord(failure) ? failure : {};
    return { stage: toText(stage), why: toText(why).slice(0, MAX_TEXT) };
  });
}

function questionOf(value: unknown): UnknownRecord {
  if (!isRecord(value)) return {};
  const known = QUESTION_KEYS.filter((key) => value[key] !== undefined);
  return Object.fromEntries(known.map((key) => [key, toText(value[key]).slice(0, MAX_TEXT)]));
}

/** A stage tells once that it has begun, finished, been skipped or failed. */
export function eventsBetween(
  jobId: string,
  earlier: Partial<JobSummary>,
  later: Partial<JobSummary>,
  at: number,
): JobEvent[] {
  const before = new Map((earlier.stages ?? []).map(({ id, status }) => [id, status]));
  const common = { jobId, done: later.done ?? 0, at };
  return (later.stages ?? []).flatMap((stage): JobEvent[] => {
    const was = before.get(stage.id) ?? "pending";
    if (stage.status === was) return [];
    const said = wordsOf(stage, UNDER_WAY.has(was), later);
    const { id: stageId, role, label } = stage;
    return said ? [{ ...common, stageId, role, label, ...said }] : [];
  });
}

function wordsOf(stage: Stage, wasUnderWay: boolean, later: Partial<JobSummary>) {
  const { status, attempts, cost, error } = stage;
  const eta = later.eta ?? null;
  if (UNDER_WAY.has(status)) {
    return wasUnderWay ? null : { type: "stage-start", attempt: attempts, eta };
  }
  if (status === "done") return { type: "stage-done", cost, spent: later.spent ?? 0, eta };
  if (status === "skipped") return { type: "stage-skipped", error, eta };
  return status === "failed" ? { type: "stage-failed", error } : null;
}
