/**
 * NAME     organise: takes sorted clips into the user's editor, as an event of their own
 * PURPOSE  Nothing that the user has is changed: clips that are no good are marked, never deleted.
 */
import { basename } from "node:path";
import { openWords, linesFor, organiseCard, STORY_LINES } from "#main/editing/cards/index.ts";
import { cleanName } from "#main/editing/cards/text.ts";
import { libraryNameOf } from "#main/editing/fcp/inventory/index.ts";
import { transition } from "#main/editing/gates/run/lane-transition.ts";
import type { Refused, Yes } from "#main/jobs/runner/types.ts";
import { EDITOR_LABELS } from "#main/jobs/video-options/editors.ts";
import { dropCards, showCard } from "../cards/card-queue.ts";
import { ask, dropQuestions, tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import { finishedJob } from "../delivery/finished-job.ts";
import { addGap } from "../export/finish.ts";
import { type Delivery, type EditRun, runName } from "../run/run-record.ts";
import { guardOf, step } from "../run/run-steps.ts";
import { earlyAnswer } from "./early.ts";
import { endDelivery, sendDelivered } from "./end-delivery.ts";
import { type EventImported, importDelivered } from "./import.ts";
import { offerEvent } from "./offer-event.ts";
import { storyToPremiere } from "./premiere.ts";
import { projectsIn } from "./result-files.ts";

/**
 * Delivers a sorting job once finishedJob hands it over; without a job it returns and leaves the
 * run as it was. It puts a fresh delivery on the run, which the later steps fill in and read, and
 * then takes one of three ways out: straight to organiseFinish without a project, through
 * storyToPremiere, or through offerEvent. Each way is given organiseFinish, so the closing words
 * are the same code for all.
 */
export async function organiseDeliver(lane: Lane, run: EditRun): Promise<void> {
  const job = await finishedJob(lane, run);
  if (!job) return;
  const delivery: Delivery = (run.delivery = { gaps: [] });
  const {
    clips = 0,
    raw_s = 0,
    cameras = 0,
    skipped = {},
    event: events = [],
  } = job.organise ?? {};
  const [file] = projectsIn(run, job.files);
  // The job's own event name wins, cut to 120. When it is missing or cleans to nothing, a run
  // named Oslo gets "Oslo (Ottervale)". The project takes the same name.
  const event = cleanName(events[0], 120) || `${runName(run)} (Ottervale)`;
  Object.assign(delivery, {
    ...(file && { file }),
    event,
    project: event,
    ...(run.library && { library: run.library }),
    organise: { clips, raw_s, cameras, skipped },
  });
  if (!file) {
    addGap(delivery, "no-project");
    return organiseFinish(lane, run);
  }
  // The empty list means that captionsOf finds no subtitles: sorted clips go to Premiere Pro as a
  // project alone.
  if (run.editor === "premiere") return storyToPremiere(lane, run, [], organiseFinish);
  await offerEvent(lane, run, { finish: organiseFinish, show: () => showOrganise(lane, run) });
}

function showOrganise(lane: Lane, run: EditRun): void {
  const { event, organise } = run.delivery ?? {};
  const library = libraryNameOf(run.library ?? "");
  // The event and the library come after the spread counts, so they win over keys of the same
  // name.
  showCard(lane, run, "organise", organiseCard({ ...organise, event, library }));
  const notice = STORY_LINES.organiseNotice(event);
  ask(lane, run, "organise", STORY_LINES.organiseAsk(event), notice, { later: true });
}

/** The card is that of the sorted clips, or the early one of a film. */
export async function organiseAnswer(
  lane: Lane,
  { runId, yes, via }: { runId: string; yes: boolean; via: Yes },
): Promise<EventImported | { ok: true } | Refused> {
  const run = lane.runs.get(runId);
  // An early offer is answered before the checks below, which ask for a delivery with a verdict
  // that a run may not have yet.
  if (run?.early?.state === "offered") return earlyAnswer(lane, run, yes, via);
  if (!run?.mode || run.state !== "waiting-for-you" || !run.delivery?.verdict) {
    return { ok: false, error: "not-asked" };
  }
  const answer = yes ? { type: "import-yes", via } : { type: "import-no" };
  // The answer is tried against the state and its guards before anything is dropped. A refusal
  // therefore leaves the question and the card where they are.
  const verdict = transition(run.state, answer, guardOf(run));
  if (!verdict.ok) return { ok: false, error: verdict.why };
  dropQuestions(lane, runId, "organise");
  dropCards(lane, runId, "organise");
  // A yes takes no step here: importDelivered carries the run on and gets organiseFinish for its
  // end. A no takes its step at once and is noted as declined before the delivery is ended.
  if (yes) return importDelivered(lane, run, via, organiseFinish);
  step(lane, run, answer);
  run.delivery.import = { status: "declined", via };
  organiseFinish(lane, run);
  return { ok: true };
}

/**
 * Ends the delivery first, since the sentences need the resulting status, gaps and run state. When
 * endDelivery gives nothing back, nothing is told or sent.
 */
export function organiseFinish(lane: Lane, run: EditRun): void {
  const ended = endDelivery(lane, run);
  if (!ended) return;
  const { status, gaps } = ended;
  const lines = linesFor();
  const stillOpen = run.state === "delivered-with-gaps" && openWords(gaps, lines);
  // Parts that don't apply are false or empty and are filtered out. A delivery without gaps, of a
  // run that isn't a story, is told in one sentence.
  const said = [
    placeLine(run, status),
    stillOpen && lines.gaps(stillOpen),
    run.mode === "story" && STORY_LINES.filmLater,
  ];
  tell(lane, run, said.filter(Boolean).join(" "), true);
  sendDelivered(lane, run, ended);
}

/**
 * Chooses the sentence from the editor first, then from the import's status. For Premiere Pro, all
 * but "verified" points to the folder, so /Movies/Oslo is told as "Oslo". For Final Cut, null and
 * "declined" point to the folder too, while a status such as "failed" falls through to the last
 * line.
 */
function placeLine(run: EditRun, status: string | null): string {
  const event = run.delivery?.event;
  const folder = basename(run.outDir ?? "");
  if (run.editor === "premiere") {
    const label = EDITOR_LABELS.premiere;
    return status === "verified"
      ? STORY_LINES.organisedIn(event, label)
      : STORY_LINES.organiseLaterIn(folder, label);
  }
  if (status === "verified") {
    return STORY_LINES.organised(event, libraryNameOf(run.library ?? ""));
  }
  if (status === null || status === "declined") return STORY_LINES.organiseLater(folder);
  return linesFor().handed(event ?? runName(run));
}
