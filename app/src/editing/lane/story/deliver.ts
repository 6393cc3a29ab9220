/**
 * NAME     deliver: takes a finished film, or sorted clips, to the editor, also after a quit
 * NOTES    An event that may have reached an editor is never sent there again.
 */
import { createLog } from "#main/shared/log.ts";
import type { Lane } from "../context.ts";
import { addGap } from "../export/finish.ts";
import type { EditRun } from "../run/run-record.ts";
import { storyDeliver } from "./film.ts";
import { storyFinish } from "./finish.ts";
import { findSentEvent } from "./import.ts";
import { exportMovies } from "./movies.ts";
import { organiseDeliver, organiseFinish } from "./organise.ts";

const log = createLog("editing");

/**
 * The run's film flag picks the path: a film goes through storyDeliver, sorted clips through
 * organiseDeliver. Either way guarded catches what the work throws.
 */
export function deliverStory(lane: Lane, run: EditRun): Promise<void> {
  return guarded(lane, run, () => (run.film ? storyDeliver : organiseDeliver)(lane, run));
}

/**
 * Starts a full delivery again only when neither the saved import nor findSentEvent shows an event
 * that was already sent. Otherwise the import step is skipped, and a film goes on to its movies
 * while sorted clips go straight to organiseFinish.
 */
export function resumeStoryDelivery(lane: Lane, run: EditRun): Promise<void> {
  return guarded(lane, run, async () => {
    const { delivery } = run;
    const sent = delivery?.import;
    const hasBegun = sent?.status === "offered" && sent.hasBegun === true;
    // An import saved as "offered" with hasBegun set was cut off midway, so its outcome is
    // unknown. As "unverified" it makes endDelivery add the gap "import-unverified".
    if (delivery && hasBegun) {
      delivery.import = { ...sent, status: "unverified", why: "interrupted" };
    }
    const hasEnded = sent?.status === "verified" || sent?.status === "unverified";
    if (hasBegun || hasEnded || (await findSentEvent(lane, run))) {
      return run.film ? exportMovies(lane, run, { isResumed: true }) : organiseFinish(lane, run);
    }
    return (run.film ? storyDeliver : organiseDeliver)(lane, run);
  });
}

const finishStory = (lane: Lane, run: EditRun) =>
  (run.film ? storyFinish : organiseFinish)(lane, run);

async function guarded(lane: Lane, run: EditRun, work: () => Promise<void>): Promise<void> {
  try {
    await work();
  } catch (error) {
    log.warn("a film or sorted clips were not delivered:", error);
    // A run that has already left "delivering" keeps its state; a late error adds no gap to it and
    // doesn't finish it again.
    if (run.state !== "delivering") return;
    // The record may not exist yet, since storyDeliver creates it only after finishedJob has
    // answered.
    addGap((run.delivery ??= { gaps: [] }), "import-refused");
    finishStory(lane, run);
  }
}
