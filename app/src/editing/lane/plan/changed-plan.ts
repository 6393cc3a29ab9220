/**
 * NAME     changed-plan: the plan that the user has turned down with "Change"
 * PURPOSE  "Tell me what to change" asks for the change alone, not for the whole edit again.
 */
import type { Lane } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";
import type { EditRequest } from "./request.ts";

/** How long the next words are taken for the change. */
const CHANGE_MS = 60_000;

export function planToChange(lane: Lane): EditRun | undefined {
  const newest = [...lane.runs.values()].toSorted((a, b) => b.updatedAt - a.updatedAt)[0];
  const isTurnedDown = newest?.state === "stopped" && newest.reason === "change";
  const isRecent = newest && lane.deps.clock.now() - newest.updatedAt < CHANGE_MS;
  const isWhole = newest?.file && newest.asked && !newest.parent && !newest.batch && !newest.film;
  return isTurnedDown && isRecent && isWhole ? newest : undefined;
}

/** The request that the plan was made for, with the change. */
export function withPlanBefore(lane: Lane, request: EditRequest): EditRequest {
  const before = request.file || request.spec ? undefined : planToChange(lane);
  if (!before?.asked || !before.file) return request;
  return { ...request, text: `${before.asked.words}. ${request.text}`, file: before.file };
}
