/**
 * NAME     movies: has the movies of an imported film exported in Final Cut Pro
 * PURPOSE  Each goes out on a tap of its own, and is held to its project in the film's own file.
 */
import { readFile } from "node:fs/promises";
import { parse } from "node:path";
import { linesFor } from "#main/editing/cards/index.ts";
import { rationalText } from "#main/editing/fcp/media-time.ts";
import { tell } from "../cards/questions.ts";
import { answerOf, type Lane } from "../context.ts";
import {
  beginOffer,
  hasMissed,
  MAX_OFFERS,
  newOfferId,
  runOffer,
} from "../delivery/operator-sessions.ts";
import { projectFacts } from "../delivery/project-facts.ts";
import { EXPORT_RECIPE, untilOpen } from "../delivery/timeline-wait.ts";
import { exportGap, hasNotAppeared, movieOf } from "../export/export.ts";
import { addGap } from "../export/finish.ts";
import { awaitLateMovies } from "../export/late-movie.ts";
import type { Expected, EditRun, Movie } from "../run/run-record.ts";
import { persist, record, step } from "../run/run-steps.ts";
import { storyFinish } from "./finish.ts";

/**
 * Goes through the film's projects one at a time, and ends in storyFinish unless an export reports
 * "stopped". Without a verified import or a free operator, the loop is passed over and the film
 * finishes with no movies.
 */
export async function exportMovies(
  lane: Lane,
  run: EditRun,
  { isResumed = false }: { isResumed?: boolean } = {},
): Promise<void> {
  const { delivery } = run;
  if (!delivery || run.state !== "delivering") return;
  const late: (() => Promise<Movie | null>)[] = [];
  const canExport =
    run.editor !== "premiere" &&
    lane.deps.flags().agentMode &&
    lane.deps.operator?.isBusy() === false;
  if (delivery.import?.status === "verified" && canExport) {
    const text = await readFile(delivery.file ?? "", "utf8").catch(() => "");
    // Read before the loop, since exportMovie overwrites delivery.export with each offer. After a
    // restart it holds the offer that was cut short.
    const cutShort = isResumed ? delivery.export : undefined;
    // Two named entries that share one project lead to one export.
    for (const project of new Set(Object.values(delivery.named ?? {}))) {
      // Movie names carry an extension and projects don't: "Oslo wide.mov" is parsed to "Oslo
      // wide" and so counts as made.
      if (delivery.movies?.some(({ name }) => parse(name).name === project)) continue;
      const expect = storyExpect(text, project);
      if (cutShort && (await findExported(lane, run, { project, expect, ...cutShort }))) continue;
      const end = await exportMovie(lane, run, project, expect);
      if (end === "stopped") return;
      if (end === "declined") break; // the others wait for the user, too
      // Copied for this project now, because the next export replaces delivery.export. The copy
      // keeps the time of this offer, from which the late watch looks.
      const asked = { project, expect, ...delivery.export, timeoutMs: 0 };
      if (end === "late") late.push(() => watchFor(lane, run, asked));
    }
  }
  // The film is announced without waiting for late movies; their watch starts afterwards and runs
  // on its own.
  storyFinish(lane, run);
  void awaitLateMovies(lane, run, late);
}

/** One project's frame and length, as the film's file gives them. */
export function storyExpect(text: string, project: string): Expected | null {
  const { frameDuration, duration } = projectFacts(text, project) ?? {};
  // Half of the facts is treated as none. The callers spread this null into an empty object, so
  // the export still goes ahead, with nothing to be held to.
  if (!frameDuration || !duration) return null;
  return { frameDuration: rationalText(frameDuration), duration: rationalText(duration) };
}

/** The export may have run before the quit, and is not made twice. */
async function findExported(
  lane: Lane,
  run: EditRun,
  asked: { project: string; expect: Expected | null; status: string; at?: number },
): Promise<boolean> {
  // Only an offer that was up or had run can have left a movie behind. Any other status means the
  // project has to be offered afresh.
  if (asked.status !== "offered" && asked.status !== "ran") return false;
  const movie = await watchFor(lane, run, { ...asked, timeoutMs: 0 });
  // The run may have been stopped during the look, and a movie found then is not kept.
  if (!movie || run.state !== "delivering") return false;
  keepMovie(lane, run, movie);
  await persist(lane, run);
  return true;
}

async function watchFor(
  lane: Lane,
  run: EditRun,
  asked: { project: string; expect: Expected | null; at?: number; timeoutMs?: number },
): Promise<Movie | null> {
  const { project, expect, at, timeoutMs } = asked;
  const seen = await answerOf(() =>
    lane.deps.operator?.renderWatch({
      dir: run.outDir,
      name: project,
      since: at,
      expect: { ...expect },
      ...(timeoutMs !== undefined && { timeoutMs }),
    }),
  );
  // A watch that fails, or sees anything short of a verified movie, comes out as null.
  return seen?.status === "verified" ? movieOf(run, seen) : null;
}

/**
 * Makes one offer and reports how the caller goes on: "done" moves to the next project, "late"
 * does too but leaves a watch, "declined" ends the loop and still finishes the film, "stopped"
 * leaves at once.
 */
async function exportMovie(
  lane: Lane,
  run: EditRun,
  project: string,
  expect: Expected | null,
  offers = MAX_OFFERS,
): Promise<"done" | "declined" | "late" | "stopped"> {
  const { outDir = "", delivery } = run;
  if (!delivery) return "stopped";
  const lines = linesFor(run.lang);
  const open = await untilOpen(lane, run, { project });
  if (open === "stopped") return "stopped";
  if (open !== "open") {
    const isDeclined = open === "declined";
    addGap(delivery, isDeclined ? "export-declined" : "export-not-open");
    tell(lane, run, isDeclined ? lines.exportDeclined : lines.timelineEnded(project), true);
    return "declined";
  }
  // A refusal while still delivering means that the operator is taken, which is noted as a gap. In
  // any other state the run itself has moved on.
  if (!beginOffer(lane, run)) {
    addGap(delivery, "export-busy");
    return run.state === "delivering" ? "declined" : "stopped";
  }
  // Taken before the offer goes up, so that a movie written while the offer is still open falls
  // after the time the watch looks from.
  const at = lane.deps.clock.now();
  const offerId = newOfferId(lane, run, "x");
  delivery.export = { status: "offered", offerId, at };
  const ended = await runOffer(lane, run, {
    offerId,
    recipe: EXPORT_RECIPE,
    args: { project, out_dir: outDir, name: project },
    post: "movieRendered",
    expect: { ...expect },
    onOffered: () => tell(lane, run, lines.exportOffer, true),
  });
  if (!ended) return "stopped";
  // A missed offer is closed with operate-no before the next one begins. The count falls by one
  // each time, and the last miss goes on below as the result.
  if (offers > 1 && hasMissed(ended)) {
    step(lane, run, { type: "operate-no" });
    return exportMovie(lane, run, project, expect, offers - 1);
  }
  const { status, why } = ended;
  // "ran" replaces "ok" before the movie has been looked for, so a restart in between makes
  // findExported look for it first.
  delivery.export = { status: status === "ok" ? "ran" : status, offerId, at, why };
  if (status !== "ok") {
    addGap(delivery, exportGap(ended));
    step(lane, run, { type: "operate-no" });
    // The gap is already noted by now. It stands until the movie turns up, as the second film test
    // shows.
    if (hasNotAppeared(ended)) return "late";
    // A timeout counts as a no, so the other projects aren't offered to a user who isn't
    // answering. Other failures let them go on.
    return status === "declined" || status === "timeout" ? "declined" : "done";
  }
  step(lane, run, { type: "operated" });
  const movie = await watchFor(lane, run, { project, expect, at });
  // The watch can take long, and a run that left "rendering" meanwhile must not gain a movie or a
  // gap.
  if (run.state !== "rendering") return "stopped";
  keepMovie(lane, run, movie);
  await persist(lane, run);
  // The steps run in this order, and a refusal of the first keeps the second from being tried.
  const isOver =
    step(lane, run, { type: "rendered" }).ok && step(lane, run, { type: "qc-done" }).ok;
  return isOver ? "done" : "stopped";
}

/**
 * Records the verdict either way. A missing movie becomes a gap and not an error, so the export
 * still counts as done.
 */
function keepMovie(lane: Lane, run: EditRun, movie: Movie | null): void {
  const { delivery } = run;
  if (!delivery) return;
  const verdict = movie ? "verified" : "unverified";
  record(lane, run, { type: "postcondition", post: "movie-rendered", verdict });
  if (!movie) {
    addGap(delivery, "render-unverified");
    return;
  }
  (delivery.movies ??= []).push(movie);
  // The first movie stays the one that the done card shows, while movies lists them all for the
  // spoken line.
  delivery.movie ??= movie;
}
