/**
 * NAME     finished-job: reads what a finished job has made
 * PURPOSE  A job that can't be read now has not lost its files. Its delivery waits until the user carries it on.
 */
import { linesFor } from "#main/editing/cards/index.ts";
import type { JobView } from "#main/jobs/runner/job-view.ts";
import { offerCarryOn } from "../cards/carry-on.ts";
import { tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";
import { step } from "../run/run-steps.ts";
import { jobOf } from "../story/job-view.ts";

/** Null when the run no longer delivers. */
export async function finishedJob(lane: Lane, run: EditRun): Promise<JobView | null> {
  const job = await jobOf(lane, run);
  if (run.state !== "delivering") return null;
  if (job) return job;
  // Carried on in vain. The same question alone would not say so.
  if (run.from === "delivering") tell(lane, run, linesFor(run.lang).cantCarryOn);
  run.reason = "failed";
  step(lane, run, { type: "interrupt" });
  offerCarryOn(lane, run);
  return null;
}

/** What an edit lacks without a stage, as a gap of its delivery. */
const STAGE_GAPS: readonly (readonly [RegExp, string])[] = [
  [/^listen(?:-|$)/, "recording-unheard"],
  [/^sync-audio(?:-|$)/, "sound-unused"],
  [/^cameras(?:-|$)/, "camera-unused"],
  [/^(?:captions|subtitles|translate)(?:-|$)/, "captions-failed"],
];

/** A job ends well although a stage of it has failed, for example because the recording's disk was gone. */
export function stageGaps({ stages }: Pick<JobView, "stages">): string[] {
  const failed = stages.filter(({ status }) => status === "failed").map(({ id }) => id);
  const gaps = STAGE_GAPS.filter(([stage]) => failed.some((id) => stage.test(id)));
  return gaps.map(([, gap]) => gap);
}
