/**
 * NAME     film: takes a finished film into the user's editor
 * SCOPE    storyDeliver once its job has ended, storyImportAnswer for the yes
 */
import { importCard, linesFor } from "#main/editing/cards/index.ts";
import { cleanName } from "#main/editing/cards/text.ts";
import { libraryNameOf } from "#main/editing/fcp/inventory/index.ts";
import type { Refused, Yes } from "#main/jobs/runner/types.ts";
import { EDITOR_LABELS } from "#main/jobs/video-options/editors.ts";
import { isPositiveCount } from "#main/shared/values.ts";
import { dropCards, showCard } from "../cards/card-queue.ts";
import { ask, dropQuestions } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import { finishedJob } from "../delivery/finished-job.ts";
import { addGap } from "../export/finish.ts";
import { type Delivery, type EditRun, runName } from "../run/run-record.ts";
import { step } from "../run/run-steps.ts";
import { storyFinish } from "./finish.ts";
import { importDelivered } from "./import.ts";
import { exportMovies } from "./movies.ts";
import { offerEvent } from "./offer-event.ts";
import { storyToPremiere } from "./premiere.ts";
import { projectsIn } from "./result-files.ts";

export async function storyDeliver(lane: Lane, run: EditRun): Promise<void> {
  const job = await finishedJob(lane, run);
  if (!job) return;
  // Starts from an empty record, so gaps and import results of an earlier attempt don't carry over
  // into this one.
  const delivery: Delivery = (run.delivery = { gaps: [] });
  const { files, story = {}, storyboard } = job;
  const written = projectsIn(run, files);
  // The file named by the job counts only if it is among the projects that projectsIn accepts.
  // Otherwise the last accepted one is taken, and with none accepted file stays undefined.
  const file = written.find((path) => path === story.file) ?? written.at(-1);
  const { revision, footage } = story;
  if (storyboard) run.board = storyboard; // a change may have chosen other music
  if (isPositiveCount(revision)) run.revision = revision;
  // Names that are empty after cleaning are dropped here, so projects and named hold the same
  // entries and projects[0] is a usable name.
  const named = Object.entries(story.projects ?? {})
    .map(([kind, project]) => [kind, cleanName(project, 120)] as const)
    .filter(([, project]) => project);
  const projects = named.map(([, project]) => project);
  // The conditional spreads leave a key out when it has no value. If the job gives no usable event
  // name, a run named "Oslo" gets the event "Oslo (Ottervale)".
  Object.assign(delivery, {
    ...(file && { file }),
    ...(projects[0] && { project: projects[0] }),
    projects,
    named: Object.fromEntries(named),
    event: cleanName(story.event, 120) || `${runName(run)} (Ottervale)`,
    ...(run.library && { library: run.library }),
    footage: footage ?? { used_s: 0, raw_s: 0, ratio: 0 },
  } satisfies Partial<Delivery>);
  // The record is filled in before this exit, so a film without a project file still ends as a
  // delivery, with the gap "no-project".
  if (!file) {
    addGap(delivery, "no-project");
    return storyFinish(lane, run);
  }
  if (run.editor === "premiere") return storyToPremiere(lane, run, files, storyFinish);
  // offerEvent gets the steps that differ by kind of delivery: how to ask, what follows an import,
  // and how to end the run. For a film, exportMovies comes after the import, the same step that a
  // resumed delivery goes on with.
  await offerEvent(lane, run, {
    finish: storyFinish,
    afterImport: exportMovies,
    show: () => showImport(lane, run, delivery),
  });
}

function showImport(lane: Lane, run: EditRun, { project, event = "" }: Delivery): void {
  // The card names the project, or the event when the job gave no usable project name. In the
  // spoken question, the editor's label takes the library's place if no library name is known.
  const name = project ?? event;
  const library = libraryNameOf(run.library ?? "");
  const lines = linesFor(run.lang);
  showCard(lane, run, "import", importCard({ project: name, library }));
  const line = lines.importAsk(name, library || EDITOR_LABELS.finalcut);
  ask(lane, run, "import", line, lines.importNotice(name), { later: true });
}

/** Returns at once. How the import went is said when it has ended. */
export function storyImportAnswer(
  lane: Lane,
  { runId, yes, via }: { runId: string; yes: boolean; via: Yes },
): { ok: true; imported: false | null } | Refused {
  const run = lane.runs.get(runId);
  // An answer counts only while the run waits for one and its file has a verdict. A late or
  // repeated answer in any other state gets "not-asked" and changes nothing.
  if (run?.state !== "waiting-for-you" || !run.delivery?.verdict) {
    return { ok: false, error: "not-asked" };
  }
  // Only a click or a spoken yes or no is accepted here. The check comes before the card is
  // dropped, so an answer refused for its source leaves the question standing.
  if (via !== "click" && via !== "voice") return { ok: false, error: "not-approved" };
  dropQuestions(lane, runId, "import");
  dropCards(lane, runId, "import");
  if (yes) {
    // Not awaited: null tells the caller that the outcome isn't known yet, while false below means
    // that nothing was imported.
    void importDelivered(lane, run, via, exportMovies);
    return { ok: true, imported: null };
  }
  // Recorded before the run is finished, because endDelivery reads the import's status from here.
  // "declined" adds no gap, unlike "unverified".
  run.delivery.import = { status: "declined", via };
  step(lane, run, { type: "import-no" });
  storyFinish(lane, run);
  return { ok: true, imported: false };
}
