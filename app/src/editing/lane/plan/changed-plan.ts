/**
 * NAME     changed-plan: the plan that the user has turned down with "Change"
 * PURPOSE  "Tell me what to change" asks for the change alone, not for the whole edit again.
 */
import { asksForSeveral } from "#main/editing/intake/several-ask.ts";
import type { Lane } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";
import type { EditRequest } from "./request.ts";

/** "Edit my other video" */
const OTHER_RECORDING_RE =
  /\b(?:other|another|different|next) (?:[\w-]+ )?(?:video|recording|clip|movie|film|file|interview|episode|folder)\b/i;
/** How long the next words are taken for the change. */
const CHANGE_MS = 60_000;

export function planToChange(lane: Lane): EditRun | undefined {
  const newest = [...lane.runs.values()].toSorted((a, b) => b.updatedAt - a.updatedAt)[0];
  const isTurnedDown = newest?.state === "stopped" && newest.reason === "change";
  const isRecent = newest && lane.deps.clock.now() - newest.updatedAt < CHANGE_MS;
  const isWhole = newest?.file && newest.asked && !newest.parent && !newest.batch && !newest.film;
  return isTurnedDown && isRecent && isWhole ? newest : undefined;
}

/** The words want other recordings edited than the plan's. */
export const asksForOther = (words: string): boolean =>
  OTHER_RECORDING_RE.test(words) || asksForSeveral(words);

/** The request that the plan was made for, with the change. */
export function withPlanBefore(lane: Lane, request: EditRequest): EditRequest {
  const isNew = asksForOther(request.text);
  const before = isNew || request.file || request.spec ? undefined : planToChange(lane);
  if (!before?.asked || !before.file) return request;
  return { ...request, text: `${before.asked.words}. ${request.text}`, file: before.file };
}
