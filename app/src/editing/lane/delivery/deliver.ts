/**
 * NAME     deliver: takes a finished edit to its editor
 * SCOPE    deliver once the job has ended; resumeDelivery when the app quit in between
 * NOTES    A project that may have reached an editor is never sent there again.
 */
import { readFile } from "node:fs/promises";
import { BROLL_LINES, exportCard, linesFor } from "#main/editing/cards/index.ts";
import { createLog } from "#main/shared/log.ts";
import { showCard } from "../cards/card-queue.ts";
import { ask } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import type { Delivery, EditRun } from "../run/run-record.ts";
import { record, step } from "../run/run-steps.ts";
import { afterImport } from "./after-import.ts";
import { findSent, offerImport, readTarget } from "./final-cut-import.ts";
import { lookForMovie, movieOf, watchRender } from "../export/export.ts";
import { addGap, finish } from "../export/finish.ts";
import { deliverToEditor } from "./editor-delivery.ts";
import { afterPremiereImport } from "./premiere-export.ts";
import { finishedJob, stageGaps } from "./finished-job.ts";
import { projectFacts } from "./project-facts.ts";
import { checkProject, mainProject } from "./project-file.ts";

const log = createLog("editing");

/**
 * Both ways in go through guarded, so a throw during the work still leads to a finished run with a
 * gap.
 */
export const deliver = (lane: Lane, run: EditRun): Promise<void> => guarded(lane, run, deliverNow);
export const resumeDelivery = (lane: Lane, run: EditRun): Promise<void> =>
  guarded(lane, run, deliverAgain);

/** The edit is written and paid for. What fails on its way into an editor leaves it in its folder. */
async function guarded(
  lane: Lane,
  run: EditRun,
  work: (lane: Lane, run: EditRun) => Promise<void>,
): Promise<void> {
  try {
    await work(lane, run);
  } catch (error) {
    log.warn("an edit was not taken to its editor:", error);
    // A run that has already left "delivering" was settled elsewhere, and must not be finished a
    // second time.
    if (run.state !== "delivering") return;
    // The error may come before deliverNow has set run.delivery, so an empty one is made to hold
    // the gap.
    addGap((run.delivery ??= { gaps: [] }), "import-not-run");
    finish(lane, run);
  }
}

/**
 * Starts the delivery from the beginning. Premiere and Resolve edits go to deliverToEditor; for
 * the rest the project file is found, read and checked, then offered for import or left where it
 * is. The state is tested again after awaits, because the run can be settled meanwhile.
 */
async function deliverNow(lane: Lane, run: EditRun): Promise<void> {
  const job = await finishedJob(lane, run);
  if (!job) return;
  const { files } = job;
  // Replaces the whole record. When a resumed run comes through here, its earlier gaps and import
  // status are gone.
  const delivery: Delivery = (run.delivery = { gaps: stageGaps(job) });
  if (job.noBroll && !run.parent) {
    delivery.noBroll = BROLL_LINES.none(run.brollSeen === true);
  }
  run.wrote = files;
  if (run.editor === "premiere" || run.editor === "resolve") {
    return deliverToEditor(lane, run, files);
  }
  const file = mainProject(run, files);
  // A failed read becomes empty text instead of a throw, so it doesn't end the delivery through
  // guarded.
  const facts = projectFacts(file ? await readFile(file, "utf8").catch(() => "") : "");
  const check = file ? await checkProject(run, files, file) : null;
  if (run.state !== "delivering") return;
  // Spreading a missing file or check adds no key at all. The name comes from the project's facts,
  // then from the run, then falls back to "your edit".
  Object.assign(delivery, {
    ...(file && { file }),
    ...(check && { check }),
    project: facts?.project ?? run.project ?? "your edit",
  });
  if (!file || !facts) addGap(delivery, file ? "project-unread" : "no-project");
  else if (run.importable && run.importStep !== "none") {
    const gap = await readTarget(lane, run, { file, facts });
    if (run.state !== "delivering") return;
    // An edit kept in the app's own editor is neither offered for import nor given a gap for its
    // target.
    const isKept = run.importStep === "editor";
    if (!gap && !isKept) return offerImport(lane, run, facts);
    if (gap && !isKept) addGap(delivery, gap);
  }
  finish(lane, run);
}

/**
 * Goes by how far the import got before the quit. With no import on record, the delivery starts
 * over. For Final Cut, a sent project is looked for first, and a verified one moves on to its
 * export or to afterImport.
 */
async function deliverAgain(lane: Lane, run: EditRun): Promise<void> {
  const { delivery, editor = "finalcut", importStep, exportStep } = run;
  const imported = delivery?.import;
  if (!delivery || !imported) return deliverNow(lane, run);
  settleFeatures(delivery);
  if (editor !== "finalcut") {
    // A second import would make a second sequence.
    if (editor === "premiere" && imported.status === "verified") {
      return afterPremiereImport(lane, run, delivery);
    }
    // Only what never reached the editor is offered again.
    const isWaiting = imported.status === "offered" && !imported.hasBegun;
    // An offer whose import had begun doesn't count as waiting. It becomes "unverified" below and
    // the run is finished, so the project is not sent twice.
    if (isWaiting || imported.status === "blocked") return deliverNow(lane, run);
    if (imported.status === "offered") {
      delivery.import = { ...imported, status: "unverified", why: "interrupted" };
    }
    return finish(lane, run);
  }
  // findSent runs only for the status "sent". The next test reads delivery.import again instead of
  // `imported`, so a record replaced during the search is seen.
  const isFound = imported.status === "sent" && (await findSent(lane, run));
  if (run.state !== "delivering") return;
  if (delivery.import?.status === "verified") {
    const wantsMovie = exportStep === "operator" && importStep !== "editor";
    return wantsMovie ? resumeExport(lane, run) : afterImport(lane, run);
  }
  return isFound ? afterImport(lane, run) : deliverNow(lane, run);
}

/** The quit cut the card or the steps of an editor's own feature short. None is offered twice. */
function settleFeatures(delivery: Delivery): void {
  // Only features still marked "offered" are changed, so finished results stay, and a second pass
  // finds nothing to add.
  const { native = [], own = [] } = delivery;
  for (const feature of [...native, ...own]) {
    if (feature.status !== "offered") continue;
    Object.assign(feature, { status: "unverified", why: "interrupted" });
    addGap(delivery, own.includes(feature) ? "own-unverified" : "native-unverified");
  }
}

/** The export may have run before the quit. It is offered again only after a new yes. */
async function resumeExport(lane: Lane, run: EditRun): Promise<void> {
  const { delivery } = run;
  if (!delivery) return;
  const { movie, project = "" } = delivery;
  // A missing export status becomes "", which is not in the list, so an export that was never
  // offered isn't searched for.
  const begun = ["offered", "ran"].includes(delivery.export?.status ?? "");
  // A movie already on record is used without a search. Otherwise lookForMovie is called only if
  // the export had begun, and with neither the user is asked again.
  const seen = movie
    ? { status: "verified" as const, file: movie.file, evidence: { duration_s: movie.duration_s } }
    : begun
      ? await lookForMovie(lane, run, 0)
      : null;
  if (run.state !== "delivering") return;
  if (seen?.status === "verified" && movieOf(run, seen)) {
    record(lane, run, {
      type: "postcondition",
      post: "movie-rendered",
      verdict: "verified",
      why: "resume-check",
    });
    // Both steps are taken although no export is run here, so that the run has passed through them
    // before watchRender takes over. A refused first step ends the run with a gap.
    if (!step(lane, run, { type: "operate" }).ok) {
      addGap(delivery, "export-busy");
      return finish(lane, run);
    }
    step(lane, run, { type: "operated" });
    return watchRender(lane, run, seen);
  }
  run.exportAsked = true;
  const lines = linesFor(run.lang);
  // The card goes up first, since a `later` question is spoken only while its run's card is at the
  // head.
  showCard(lane, run, "export", exportCard({ project }));
  ask(lane, run, "export", lines.exportAsk(project), lines.exportNotice(project), { later: true });
}
