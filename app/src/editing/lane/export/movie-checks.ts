/**
 * NAME     movie-checks: has a verified movie checked, and ends its delivery
 */
import { cleanName } from "#main/editing/cards/index.ts";
import { rationalText } from "#main/editing/fcp/media-time.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { answerOf, type Lane } from "../context.ts";
import type { Delivery, EditRun } from "../run/run-record.ts";
import { record, step } from "../run/run-steps.ts";
import { addGap, finish } from "./finish.ts";

const MAX_CHECKS = 64;
const MAX_CHECK_NAME = 40;

/** The movie is held to the timeline's frame and length, as it was imported. */
export function expectedMovie({ rate }: EditRun, { expect }: Delivery): UnknownRecord {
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
        expect: expectedMovie(run, delivery),
        revision: run.revision ?? null,
        ...(studio && hasTarget && { level, loudness: true }),
      }),
    );
    if (run.state !== "qc") return;
    takeChecks(lane, run, delivery, answer?.["checks"]);
  }
  if (step(lane, run, { type: "qc-done" }).ok) finish(lane, run);
}

function takeChecks(lane: Lane, run: EditRun, delivery: Delivery, given: unknown): void {
  const all = (Array.isArray(given) ? given : []).filter(isRecord);
  if (run.studio) {
    const said = all.find(({ id }) => id === "loudness")?.["line"];
    delivery.loudness = typeof said === "string" && said ? said : null;
  }
  const checks = all
    .filter(
      ({ id, status }) =>
        typeof id === "string" && ["passed", "failed", "blocked"].includes(String(status)),
    )
    .slice(0, MAX_CHECKS);
  if (checks.length === 0) {
    addGap(delivery, "qc-unchecked");
    return;
  }
  const named = (status: string) =>
    checks
      .filter((check) => check["status"] === status)
      .map(({ what, id }) => cleanName(what || id, MAX_CHECK_NAME));
  const passed = named("passed").length;
  const [failed, blocked] = [named("failed"), named("blocked")];
  delivery.checks = { passed, failed, blocked };
  if (failed.length > 0) addGap(delivery, "qc-failed");
  record(lane, run, {
    type: "qc",
    qc: { passed, failed: failed.length, blocked: blocked.length },
  });
}
