/**
 * NAME     finished-job: reads what a finished job has made
 * PURPOSE  A job that can't be read now has not lost its files. Its delivery waits until the user carries it on.
 */
import { linesFor } from "#main/editing/cards/index.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { offerCarryOn } from "../cards/carry-on.ts";
import { tell } from "../cards/questions.ts";
import { answerOf, type Lane } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";
import { step } from "../run/run-steps.ts";

/** Null when the run no longer delivers. */
export async function finishedJob(lane: Lane, run: EditRun): Promise<UnknownRecord | null> {
  const status = await answerOf(() => lane.deps.jobs.status(run.jobId));
  if (run.state !== "delivering") return null;
  if (status?.["ok"] === true) return isRecord(status["job"]) ? status["job"] : {};
  // Carried on in vain. The same question alone would not say so.
  if (run.from === "delivering") tell(lane, run, linesFor(run.lang).cantCarryOn);
  run.reason = "failed";
  step(lane, run, { type: "interrupt" });
  offerCarryOn(lane, run);
  return null;
}
