/**
 * NAME     movie-checks: has a verified movie checked, and ends its delivery
 */
import { rationalText } from "#main/editing/fcp/media-time.ts";
import { answerOf, type Lane } from "../context.ts";
import type { MovieCheck, StepExpect } from "../operator.ts";
import type { Delivery, EditRun } from "../run/run-record.ts";
import { record, step } from "../run/run-steps.ts";
import { addGap, finish } from "./finish.ts";

/** The movie is held to the timeline's frame and length, as it was imported. */
export function expectedMovie({ rate }: EditRun, { expect }: Delivery): StepExpect {
  return { ...expect, ...(rate && { rate: rationalText(rate) }) };
}

export async function runQc(lane: Lane, run: EditRun): Promise<void> {
  const { delivery, studio, level = null } = run;
  const movie = delivery?.movie;
  // The check knows the named levels only. It would hold any other to the web's.
  const hasTarget = level !== "off" && typeof level !== "number";
  if (movie) {
    const answer = await answerOf(() =>
      lane.deps.operator?.renderQc({
        file: movie.file,
        revision: run.revision ?? null,
        ...(studio && hasTarget && { level, loudness: true }),
      }),
    );
    if (run.state !== "qc") return;
    takeChecks(lane, run, delivery, answer?.checks ?? []);
  }
  if (step(lane, run, { type: "qc-done" }).ok) finish(lane, run);
}

function takeChecks(
  lane: Lane,
  run: EditRun,
  delivery: Delivery,
  checks: readonly MovieCheck[],
): void {
  if (run.studio) delivery.loudness = checks.find(({ id }) => id === "loudness")?.line || null;
  if (checks.length === 0) {
    addGap(delivery, "qc-unchecked");
    return;
  }
  const named = (status: MovieCheck["status"]) =>
    checks.filter((check) => check.status === status).map(({ what }) => what);
  const passed = named("passed").length;
  const failed = named("failed");
  delivery.checks = { passed, failed };
  if (failed.length > 0) addGap(delivery, "qc-failed");
  record(lane, run, {
    type: "qc",
    qc: { passed, failed: failed.length },
  });
}
