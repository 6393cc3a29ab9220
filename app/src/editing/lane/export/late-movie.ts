/**
 * NAME     late-movie: takes a movie that appears after its edit was delivered without it
 * PURPOSE  An editor can be slower than the time that its export is waited for.
 */
import { basename } from "node:path";
import { doneCard, linesFor } from "#main/editing/cards/index.ts";
import { startAwakeTime } from "#main/editing/operator/awake-time.ts";
import { LIMITS } from "#main/editing/operator/limits.ts";
import { sleep } from "#main/shared/async.ts";
import { showCard } from "../cards/card-queue.ts";
import { tell } from "../cards/questions.ts";
import { isGone, type Lane } from "../context.ts";
import type { EditRun, Movie } from "../run/run-record.ts";
import { persist, record } from "../run/run-steps.ts";

/**
 * Milliseconds between two rounds. The wait comes before the looks, so the first one happens 15
 * seconds after the call.
 */
const LOOK_MS = 15_000;

/** `looks` holds one look for each movie that is missing. */
export async function awaitLateMovies(
  lane: Lane,
  run: EditRun,
  looks: readonly (() => Promise<Movie | null>)[],
): Promise<void> {
  const { clock, flags } = lane.deps;
  // The limit is tested between rounds, so a round that has begun still asks each missing look.
  const time = startAwakeTime(clock, LIMITS.renderMs);
  let missing = [...looks];
  while (missing.length > 0 && !time.isOver()) {
    await sleep(clock, LOOK_MS);
    // The loop walks the array as it was when the round began. Replacing `missing` inside it skips
    // nobody: if the second of three looks finds its movie, the third is still asked.
    for (const look of missing) {
      if (isGone(lane, run) || !flags().enabled) return;
      const movie = await look();
      // Asked again because the run may have gone while the look was awaited. Its movie is then
      // not taken.
      if (!movie || isGone(lane, run)) continue;
      missing = missing.filter((other) => other !== look);
      takeMovie(lane, run, movie, missing.length === 0);
    }
  }
}

/**
 * Changes the delivery but takes no step, so the run keeps the state it was delivered in.
 */
function takeMovie(lane: Lane, run: EditRun, movie: Movie, isLast: boolean): void {
  const { delivery, outDir = "", state } = run;
  if (!delivery) return;
  delivery.movie = movie; // the card opens it
  if (delivery.export) delivery.export.status = "ran";
  if (run.mode) (delivery.movies ??= []).push(movie);
  // With two movies missing, the first to arrive leaves the gap open and the second closes it. The
  // gaps are read below this line, so the card and the message show the shortened list.
  if (isLast) delivery.gaps = delivery.gaps.filter((gap) => gap !== "render-unverified");
  const { gaps, project } = delivery;
  record(lane, run, { type: "postcondition", post: "movie-rendered", verdict: "verified" });
  void persist(lane, run);
  tell(lane, run, linesFor(run.lang).movieReady(movie.name, basename(outDir)), true);
  showCard(lane, run, "done", doneCard({ project: project ?? null, movie, gaps }));
  const status = delivery.import?.status ?? null;
  const { id: runId } = run;
  const told = { gaps: [...gaps], import: status, movie: movie.name };
  lane.deps.send({ type: "delivered", runId, state, ...told });
}
