/**
 * NAME     job-view: reads what the engine says of a film's job
 * NOTES    The engine is outside this computer. What has another form counts as not said.
 */
import { isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { answerOf, type Lane } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";

/** Null when the job can't be read. */
export async function jobOf(lane: Lane, { jobId }: EditRun): Promise<UnknownRecord | null> {
  const status = await answerOf(() => lane.deps.jobs.status(jobId));
  return isRecord(status?.["job"]) ? status["job"] : null;
}

export function recordIn(record: UnknownRecord, key: string): UnknownRecord {
  const value = record[key];
  return isRecord(value) ? value : {};
}

export function listIn(record: UnknownRecord, key: string): unknown[] {
  const value = record[key];
  return Array.isArray(value) ? value : [];
}

export function numberIn(record: UnknownRecord, key: string): number | null {
  const value = record[key];
  return isNumber(value) ? value : null;
}

export function textIn(record: UnknownRecord, key: string): string | null {
  const value = record[key];
  return typeof value === "string" && value ? value : null;
}

/** Counts by name. */
export function countsIn(record: UnknownRecord, key: string): Record<string, number> {
  const counts = Object.entries(recordIn(record, key));
  return Object.fromEntries(
    counts.filter((entry): entry is [string, number] => isNumber(entry[1])),
  );
}
