/**
 * NAME     versions: the versions of one edit, and which of them stands
 * PURPOSE  Every delivered run of a job is a version. Undo marks versions as taken back and deletes none.
 * SCOPE    Reads the lane's runs. Undo, Redo and the history are in revert.ts.
 */
import { isNumber } from "#main/shared/values.ts";
import { RECENT_MS } from "#main/editing/gates/run/revision-target.ts";
import type { Lane } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";

export function isDelivered({ state }: Pick<EditRun, "state">): boolean {
  return state === "delivered" || state === "delivered-with-gaps";
}

export const versionOf = ({ revision }: EditRun): number => revision ?? 1;

/** Rising. The newest comes last where two runs claim one number. */
export function versionsOf(lane: Lane, jobId: string | undefined): EditRun[] {
  return [...lane.runs.values()]
    .filter((run) => run.jobId === jobId && isDelivered(run))
    .toSorted((a, b) => versionOf(a) - versionOf(b) || (a.deliveredAt ?? 0) - (b.deliveredAt ?? 0));
}

/** The job's own state is that of this version, also when Undo shows an earlier one. */
export function latestOf(lane: Lane, jobId: string | undefined): EditRun | undefined {
  return versionsOf(lane, jobId).at(-1);
}

export function isLatest(lane: Lane, run: EditRun): boolean {
  return latestOf(lane, run.jobId) === run;
}

/** Another version stands in its place. */
export function isSuperseded(lane: Lane, run: EditRun): boolean {
  return versionsOf(lane, run.jobId).findLast(({ undone }) => !undone) !== run;
}

/** Its words can no longer be changed: the job has a later version, or shows another. */
export function isOlder(lane: Lane, run: EditRun): boolean {
  const isVersion = run.jobId !== undefined && isDelivered(run);
  return isVersion && (isSuperseded(lane, run) || !isLatest(lane, run));
}

/** The versions that a run was made from, the nearest first. */
export function ancestryOf(lane: Lane, run: EditRun): EditRun[] {
  const line: EditRun[] = [];
  let earlier = lane.runs.get(run.parent ?? "");
  while (earlier && earlier !== run && !line.includes(earlier)) {
    line.push(earlier);
    earlier = lane.runs.get(earlier.parent ?? "");
  }
  return line;
}

/** The delivered edits that a change said now can be about. */
export function deliveredRuns(lane: Lane, front?: string | null): EditRun[] {
  const now = lane.deps.clock.now();
  return [...lane.runs.values()].filter((run) => {
    if (!isDelivered(run) || run.undone || run.mode === "organise") return false;
    const { deliveredAt, delivery } = run;
    const project = delivery?.project ?? run.project;
    const isRecent = isNumber(deliveredAt) && now - deliveredAt < RECENT_MS;
    return isRecent || Boolean(front && project && front.includes(project));
  });
}

/** Why a version can't be taken back now: a change of the edit is planned, waits or is being made. */
export function busyWith(lane: Lane, jobId: string | undefined): "changing" | null {
  const isBusy = [...lane.runs.values()].some(
    (run) => run.jobId === jobId && run.parent && isChanging(run),
  );
  return isBusy ? "changing" : null;
}

const ENDED: readonly string[] = [
  "stopped",
  "failed",
  "blocked",
  "delivered",
  "delivered-with-gaps",
  "interrupted",
];
export const isChanging = ({ state }: EditRun): boolean => !ENDED.includes(state);
