/**
 * NAME     start: plans and starts the free job that sorts the clips, or that finds out what a film costs
 * PURPOSE  Neither spends anything: a film's price is shown once its clips are known.
 * SCOPE    startStory and startSorting, after the read
 */
import { isAbsolute } from "node:path";
import { pathToFileURL } from "node:url";
import { STORY_LINES } from "#main/editing/cards/index.ts";
import { isLive } from "#main/editing/gates/run/lane-transition.ts";
import { cameraIdsOf } from "#main/editing/story/needs/index.ts";
import type { StoryPile } from "#main/editing/story/ingest/index.ts";
import type { StorySong } from "#main/editing/story/services.ts";
import { MAX_PICKS } from "#main/editing/story/song-source/index.ts";
import type { Yes } from "#main/jobs/runner/types.ts";
import { storyParamsFromWords } from "#main/jobs/video-options/story-params.ts";
import { SONG_REF } from "#main/shared/story-wire.ts";
import type { StoryParams } from "#main/shared/video-wire.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { capitalised } from "#page/lib/common/wording.ts";
import { refreshActivity } from "../cards/activity.ts";
import { tell } from "../cards/questions.ts";
import { answerOf, type Lane } from "../context.ts";
import { refusalOf } from "../plan/plan.ts";
import { holdEvents } from "../run/held-events.ts";
import { onJobEvent } from "../run/job-events.ts";
import { type EditRun, runName } from "../run/run-record.ts";
import { end, step } from "../run/run-steps.ts";

/**
 * Longer words are cut for the plan only; the choices and the hero camera are found in the full
 * text.
 */
const MAX_WORDS = 2000;
/**
 * Event names beyond this number are left out of the plan.
 */
const MAX_EVENTS = 5000;
/** A song is chosen for this length when the words name none. */
const USUAL_S = 90;

/**
 * Plans and starts a film's job from the user's words. The song wish and the hero words are taken
 * out of the choices, because the plan gets their results instead: song refs and a camera id. The
 * run is marked as a film only after a plan was made, and the job starts only if the index step is
 * allowed.
 */
export async function startStory(lane: Lane, run: EditRun, pile: StoryPile): Promise<void> {
  const { song, hero_words, ...choices } = storyParamsFromWords(run.words ?? "");
  const hero = hero_words ? heroOf(pile, hero_words) : null;
  // Words that rule out music skip the search. Words that name no length look for a song of 90
  // seconds.
  run.songs = choices.no_music
    ? []
    : await songsOf(lane, { asked: song === true, target_s: choices.target_s ?? USUAL_S });
  const isPlanned = await plan(lane, run, {
    kind: "story",
    words: cutText(run.words ?? "", MAX_WORDS),
    songs: run.songs.map(({ ref }) => ref),
    ...choices,
    ...(hero && { hero }),
  });
  if (!isPlanned) return;
  run.film = true;
  run.engine = lane.deps.flags().engine;
  if (step(lane, run, { type: "index" }).ok) await start(lane, run, STORY_LINES.storyFailed);
}

export async function startSorting(lane: Lane, run: EditRun): Promise<void> {
  // The order matters: plan ends the run itself when it fails, so no step may be tried before it
  // has succeeded.
  if (!(await plan(lane, run, { kind: "organise" })) || !step(lane, run, { type: "organise" }).ok)
    return;
  await start(lane, run, STORY_LINES.organiseFailed);
}

/** Ends the run when no job could be planned. */
export async function plan(
  lane: Lane,
  run: EditRun,
  choices: Pick<StoryParams, "kind"> & Partial<StoryParams>,
): Promise<boolean> {
  const { library = null, outDir = "", editor = "finalcut", clips = 0, picked } = run;
  // Existing events are a help, not a condition: a failed lookup or a lane without story services
  // gives an empty list.
  const events = await lane.deps.story?.existingEvents(library).catch((): string[] => []);
  const params: StoryParams = {
    story: runName(run),
    clips,
    outDir,
    editor,
    existing_events: (events ?? []).slice(0, MAX_EVENTS),
    import_options: {
      ...(library && { library_url: pathToFileURL(`${library}/`).href }),
      copy_assets: picked?.kind === "card",
    },
    ...choices,
  };
  const answer = await answerOf(() => lane.deps.jobs.planVideo(params));
  // A run that was stopped during the planning has already ended, so no failure is told.
  if (!isLive(run.state)) return false;
  if (!answer?.ok) {
    const { storyFailed, organiseFailed } = STORY_LINES;
    const line = choices.kind === "story" ? storyFailed : organiseFailed;
    const why = refusalOf(answer);
    // "no space left" becomes " No space left.", while a reason that ends in a mark keeps it. An
    // empty reason adds nothing to the line.
    const reason = why && ` ${capitalised(why)}${/[.!?]$/.test(why) ? "" : "."}`;
    endStory(lane, run, "fail", "no-plan", line + reason);
    return false;
  }
  const { jobId } = answer.plan;
  run.jobId = jobId;
  run.credits = 0;
  // Set before the job starts, so that its id leads back to the run from its first event on.
  lane.byJob.set(jobId, run.id);
  return true;
}

/** Returns false when the job didn't start, or was stopped meanwhile. */
export async function start(lane: Lane, run: EditRun, failed: string, via?: Yes): Promise<boolean> {
  const { id, jobId = "" } = run;
  const approve = { via: via ?? (run.entry === "voice" ? "voice" : "click"), credits: 0 } as const;
  // Events that arrive while the start is pending are held, and are passed on below once the start
  // is known to have worked.
  const { answer, events } = await holdEvents(lane, id, () =>
    lane.deps.jobs.start({ jobId, approve }),
  );
  const isStarted = answer?.ok === true;
  // Looked at before the answer: a run that left "running" meanwhile gets no failure told, and a
  // job that did start is stopped.
  if (run.state !== "running") {
    if (isStarted) await answerOf(() => lane.deps.jobs.stop(jobId)); // it must not run on
    return false;
  }
  if (!isStarted) {
    endStory(lane, run, "fail", "not-started", failed);
    return false;
  }
  refreshActivity(lane);
  // Passed on in the order in which they were held, after the run is known to be going on.
  for (const event of events) onJobEvent(lane, event);
  return true;
}

/** Says why: the request itself was answered before the read began. */
export function endStory(
  lane: Lane,
  run: EditRun,
  kind: "block" | "fail",
  reason: string,
  line: string,
): void {
  // Checked before both the end and the sentence, so that a run which ended elsewhere keeps its
  // outcome and says nothing more.
  if (!isLive(run.state)) return; // stopped meanwhile
  end(lane, run, kind, reason);
  tell(lane, run, line, true);
}

/** The camera that the words name. */
function heroOf({ clips }: StoryPile, words: string): string | null {
  // The make and model are joined and put in lower case, so the words must be in lower case too:
  // "x1" and "acme x1" both match Acme X1. A clip without a camera gives an empty text, which
  // matches no words. The first match decides.
  const named = clips.find(({ facts: { camera } }) =>
    [camera?.make, camera?.model].filter(Boolean).join(" ").toLowerCase().includes(words),
  );
  return named ? (cameraIdsOf(clips).get(named.id) ?? null) : null;
}

/**
 * Finds songs for the film, and gives an empty list when the search fails, so that missing music
 * doesn't stop the plan. A song needs a ref of the right form and an absolute path, and the first
 * MAX_PICKS of those are kept in the order found.
 */
async function songsOf(
  { deps: { story } }: Lane,
  wish: { asked: boolean; target_s: number },
): Promise<StorySong[]> {
  const found = await story?.songs(wish).catch((): StorySong[] => []);
  return (found ?? [])
    .filter(({ ref, file }) => SONG_REF.test(ref) && isAbsolute(file))
    .slice(0, MAX_PICKS);
}
