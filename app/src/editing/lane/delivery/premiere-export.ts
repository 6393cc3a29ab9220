/**
 * NAME     premiere-export: what follows once Premiere Pro has an edit: its own features, then the movie
 * NOTES    Export mode has no key for its Location. That, and the Export button, are the user's.
 */
import { basename } from "node:path";
import { linesFor } from "#main/editing/cards/index.ts";
import { tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import { lookForMovie, movieOf } from "../export/export.ts";
import { addGap, finish } from "../export/finish.ts";
import { expectedMovie } from "../export/movie-checks.ts";
import type { Delivery, EditRun, Movie } from "../run/run-record.ts";
import { persist, record, step } from "../run/run-steps.ts";
import {
  beginOffer,
  hasMissed,
  MAX_OFFERS,
  newOfferId,
  type OfferEnd,
  runOffer,
} from "./operator-sessions.ts";
import { PREMIERE_EXPORT, untilSequenceOpen } from "./premiere-open.ts";
import { runPremiereOwn } from "./premiere-own.ts";
import { notOpen } from "./timeline-wait.ts";

/** The checks that verify a movie in the first place: rate, length, picture and sound. */
export const VERIFIED_CHECKS = 4;

/**
 * Looks for a movie that is already there, then runs Premiere's own features, then offers the
 * export. The run can be stopped during each wait, so its state is checked again afterwards,
 * before anything more is put up.
 */
export async function afterPremiereImport(
  lane: Lane,
  run: EditRun,
  delivery: Delivery,
): Promise<void> {
  // The user may have made the movie before a quit, or while the app was closed.
  const begun = ["offered", "ran"].includes(delivery.export?.status ?? "");
  // On a first pass `delivery.export` is unset, so `begun` is false and nothing is looked for. A
  // saved status such as `blocked` or `declined` skips the look too.
  const seen = begun && !delivery.movie ? await lookForMovie(lane, run, 0) : null;
  if (run.state !== "delivering") return;
  const found = seen?.status === "verified" ? movieOf(run, seen) : null;
  if (found) keepMovie(lane, run, delivery, found);
  // A movie found just now and one recorded earlier both end the delivery here, with no features
  // and no export offered.
  if (delivery.movie) return finish(lane, run);
  const open = await runPremiereOwn(lane, run, delivery);
  if (run.state !== "delivering") return;
  if (open !== "open") return notOpen(lane, run, open);
  await offerPremiereExport(lane, run, delivery);
}

/**
 * `offers` counts the offers left, this one included. Each retry calls the function again, so the
 * flag, the open sequence and the Operator are checked afresh.
 */
export async function offerPremiereExport(
  lane: Lane,
  run: EditRun,
  delivery: Delivery,
  offers = MAX_OFFERS,
): Promise<void> {
  if (run.state !== "delivering") return;
  if (run.exportStep !== "operator") return finish(lane, run);
  const { outDir = "" } = run;
  const folder = basename(outDir);
  const lines = linesFor(run.lang);
  if (!lane.deps.flags().agentMode) {
    delivery.export = { status: "blocked", why: "agent-mode" };
    addGap(delivery, "export-agent-mode");
    record(lane, run, { type: "session", outcome: "blocked", why: "agent-mode" });
    tell(lane, run, lines.premiereExportNeedsAgent(folder), true);
    return finish(lane, run);
  }
  const { file, project } = delivery;
  const args = { jobDir: outDir, project: file, sequence: project };
  const open = await untilSequenceOpen(lane, run, delivery);
  if (run.state !== "delivering") return;
  if (open !== "open") return notOpen(lane, run, open);
  if (!beginOffer(lane, run)) {
    if (run.state !== "delivering") return;
    delivery.export = { status: "blocked", why: "busy" };
    addGap(delivery, "export-busy");
    return finish(lane, run);
  }
  const offerId = newOfferId(lane, run, "x");
  // Set before `runOffer`, which saves the run before the card goes up. After a quit, the saved
  // `offered` is what makes `afterPremiereImport` look for a movie.
  delivery.export = { status: "offered", offerId, at: lane.deps.clock.now() };
  const ended = await runOffer(lane, run, {
    offerId,
    recipe: PREMIERE_EXPORT,
    args,
    post: "renderVerified",
    expect: { ...expectedMovie(run, delivery), file, timeline: project },
    onSaved: () => tell(lane, run, lines.premiereExportOffer(folder), true),
    // Said only when a session starts for a card that is still up. A vetoed session stays silent.
    onSession: () => tell(lane, run, lines.premiereExportYours(folder), true),
  });
  if (!ended) return;
  // `operate-no` comes first because the next call returns at once unless the run is delivering
  // again. Three misses in a row go 3, 2, 1; the last one falls through and leaves the gap
  // `export-failed`.
  if (offers > 1 && hasMissed(ended)) {
    step(lane, run, { type: "operate-no" });
    return offerPremiereExport(lane, run, delivery, offers - 1);
  }
  const { status, why, via, evidence } = ended;
  // An `ok` alone is not enough: when `movieOf` returns null, the code below treats the export as
  // unproven, and `gapOf` gives `render-unverified`.
  const movie =
    status === "ok"
      ? movieOf(run, { file: `${outDir}/${String(evidence["file_name"])}`, evidence })
      : null;
  if (movie) {
    delivery.export = { status: "ran", offerId, ...(via && { via }) };
    step(lane, run, { type: "operated" });
    keepMovie(lane, run, delivery, movie);
    // Saved before the remaining steps, so that a quit between them doesn't lose the movie. A
    // delivery with a recorded movie goes straight to its finish.
    await persist(lane, run);
    step(lane, run, { type: "rendered" });
    step(lane, run, { type: "qc-done" });
    return finish(lane, run);
  }
  delivery.export = { status, why, offerId };
  addGap(delivery, gapOf(status, why));
  step(lane, run, { type: "operate-no" });
  if (status === "declined") tell(lane, run, lines.exportDeclined, true);
  finish(lane, run);
}

/**
 * Both callers pass only a movie that has been proven, by a verified look or by an `ok` with
 * evidence, so the full count of checks is written without running them again.
 */
function keepMovie(lane: Lane, run: EditRun, delivery: Delivery, movie: Movie): void {
  const { duration_s } = movie;
  record(lane, run, {
    type: "postcondition",
    post: "movie-rendered",
    verdict: "verified",
    duration_s,
  });
  delivery.movie = movie;
  delivery.checks = { passed: VERIFIED_CHECKS, failed: [] };
}

/**
 * The order matters: `blocked` with `no-answer` must give `export-unanswered` before the general
 * rule for blocked steps makes it `export-failed`. Where steps may have run without a clear
 * result, as with `escalated`, `timeout` or `error`, the gap is `render-unverified`.
 */
function gapOf(status: OfferEnd["status"], why: string | null): string {
  if (status === "declined") return "export-declined";
  if (why === "no-answer") return "export-unanswered";
  if (why === "name-taken") return "export-name-taken";
  if (status === "blocked" && why !== "escalated") return "export-failed";
  return status === "failed" && why !== "error" ? "render-failed" : "render-unverified";
}
