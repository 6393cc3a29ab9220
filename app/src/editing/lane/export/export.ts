/**
 * NAME     export: has the movie of an imported edit exported
 * PURPOSE  The user's tap on the Operator's card is the only consent. The movie counts once it was verified.
 */
import { basename, dirname } from "node:path";
import { linesFor } from "#main/editing/cards/index.ts";
import { tell } from "../cards/questions.ts";
import { answerOf, type Lane } from "../context.ts";
import {
  beginOffer,
  hasMissed,
  MAX_OFFERS,
  newOfferId,
  type OfferEnd,
  runOffer,
} from "../delivery/operator-sessions.ts";
import type { MovieFacts, MovieSeen } from "../operator.ts";
import type { EditRun, Movie } from "../run/run-record.ts";
import { persist, record, step } from "../run/run-steps.ts";
import { addGap, finish } from "./finish.ts";
import { awaitLateMovies } from "./late-movie.ts";
import { expectedMovie, runQc } from "./movie-checks.ts";
import { rateOf } from "../delivery/project-facts.ts";
import { EXPORT_RECIPE, notOpen, untilOpen } from "../delivery/timeline-wait.ts";

export const MOVIE_RE = /\.(?:mov|mp4|m4v)$/i;

export async function offerExport(lane: Lane, run: EditRun, offers = MAX_OFFERS): Promise<void> {
  const { delivery, outDir = "" } = run;
  const project = delivery?.project;
  if (!delivery || !project) return;
  const end = await untilOpen(lane, run);
  if (run.state !== "delivering") return;
  if (end !== "open") return notOpen(lane, run, end);
  if (!beginOffer(lane, run)) {
    addGap(delivery, "export-busy");
    return finish(lane, run);
  }
  const offerId = newOfferId(lane, run, "x");
  const at = lane.deps.clock.now();
  run.exportSetAside = false;
  delivery.export = { status: "offered", offerId, at };
  const lines = linesFor(run.lang);
  const ended = await runOffer(lane, run, {
    offerId,
    recipe: EXPORT_RECIPE,
    args: { project, out_dir: outDir, name: project },
    post: "movieRendered",
    expect: expectedMovie(run, delivery),
    onOffered: () => tell(lane, run, lines.exportOffer, true),
  });
  if (!ended) return;
  if (ended.status === "ok") {
    delivery.export = { status: "ran", offerId, at };
    step(lane, run, { type: "operated" });
    return watchRender(lane, run);
  }
  if (offers > 1 && hasMissed(ended)) {
    step(lane, run, { type: "operate-no" });
    return offerExport(lane, run, offers - 1);
  }
  const { status, why } = ended;
  delivery.export = { status, offerId, why };
  const isDeclined = status === "declined";
  addGap(delivery, exportGap(ended));
  step(lane, run, { type: "operate-no" });
  if (isDeclined) tell(lane, run, lines.exportDeclined, true);
  finish(lane, run);
  if (!hasNotAppeared(ended)) return;
  delivery.export.at = at;
  awaitMovie(lane, run);
}

/** For an edit that is delivered without the movie. */
export function awaitMovie(lane: Lane, run: EditRun): void {
  const look = async () => {
    const seen = await lookForMovie(lane, run, 0);
    return seen?.status === "verified" ? movieOf(run, seen) : null;
  };
  void awaitLateMovies(lane, run, [look]);
}

/** The steps of the export have run. Its movie may still come. */
export const hasNotAppeared = ({ why }: OfferEnd): boolean => why === "no-file";

/** What an export that made no movie leaves open. */
export function exportGap(end: OfferEnd): string {
  const { status, why } = end;
  if (status === "declined") return "export-declined";
  if (hasNotAppeared(end)) return "render-unverified";
  if (why === "no-answer") return "export-unanswered";
  return (status === "blocked" && BLOCKED.get(why)) || "export-failed";
}

const BLOCKED: ReadonlyMap<string | null, string> = new Map([
  ["language", "export-language"],
  ["name-taken", "export-name-taken"],
]);

/** Looks once for the movie of an export that may have run before the app quit. */
export function lookForMovie(lane: Lane, run: EditRun, timeoutMs?: number) {
  const { delivery, outDir } = run;
  return answerOf(() =>
    lane.deps.operator?.renderWatch({
      dir: outDir,
      name: delivery?.project,
      since: delivery?.export?.at,
      expect: delivery ? expectedMovie(run, delivery) : {},
      ...(timeoutMs !== undefined && { timeoutMs }),
    }),
  );
}

/** `seen`: a verdict that was read already. */
export async function watchRender(lane: Lane, run: EditRun, seen?: MovieSeen): Promise<void> {
  const verdict = seen ?? (await lookForMovie(lane, run));
  const { delivery } = run;
  if (run.state !== "rendering" || !delivery) return;
  const proven = verdict?.status === "verified" ? verdict : null;
  const movie = proven && movieOf(run, proven);
  const bytes = movie && proven?.evidence.bytes;
  record(lane, run, {
    type: "postcondition",
    post: "movie-rendered",
    verdict: movie ? "verified" : "unverified",
    ...(movie?.duration_s && { duration_s: movie.duration_s }),
    ...(bytes && { bytes }),
  });
  if (movie) delivery.movie = movie;
  else addGap(delivery, "render-unverified");
  await persist(lane, run);
  if (step(lane, run, { type: "rendered" }).ok) await runQc(lane, run);
}

/** Only a movie in the edit's own folder is ever taken. */
export function movieOf(
  run: EditRun,
  { file, evidence }: { file: string; evidence: MovieFacts },
): Movie | null {
  if (dirname(file) !== run.outDir || !MOVIE_RE.test(file)) return null;
  const { duration_s = null, fps } = evidence;
  return {
    file,
    name: basename(file),
    duration_s,
    rate: rateOf(fps) ?? run.rate ?? null,
  };
}

/** The edit is in its editor, and the card about its movie still waits for a tap. */
export function exportWaits({ state, operator, delivery }: EditRun): boolean {
  const shown = delivery?.export;
  const isWaiting = state === "awaiting-operator" && operator && !operator.sessionId;
  return Boolean(isWaiting && shown?.status === "offered" && shown.offerId === operator.offerId);
}

/**
 * A new request takes an export's card down that still waits for its tap. An export that has begun is
 * the user's, and stays.
 */
export function setAsideExport(lane: Lane, run: EditRun): boolean {
  const { operator } = run;
  if (!operator || !exportWaits(run)) return false;
  run.exportSetAside = true;
  const { offerId } = operator;
  lane.withdrawn.add(offerId);
  void answerOf(() => lane.deps.operator?.withdraw(offerId));
  lane.deps.send({ type: "operator-stop", runId: run.id, offerId, sessionId: null });
  record(lane, run, { type: "fact", fact: "export-set-aside", met: true });
  return true;
}
