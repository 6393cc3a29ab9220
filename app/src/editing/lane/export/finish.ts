/**
 * NAME     finish: ends a delivery, and says where the edit is and what is left to do
 * SCOPE    finish, the one way in which a delivery ends; addGap for what was left open
 */
import { basename } from "node:path";
import { doneCard, openWords, linesFor } from "#main/editing/cards/index.ts";
import { libraryNameOf } from "#main/editing/fcp/inventory/index.ts";
import { EDITOR_LABELS } from "#main/jobs/video-options/editors.ts";
import { showCard } from "../cards/card-queue.ts";
import { tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import type { Delivery, EditRun } from "../run/run-record.ts";
import { persist, record, step } from "../run/run-steps.ts";
import { offerProof } from "../proofs/offer.ts";
import { keepTimeline } from "../revision/timelines.ts";
import { ancestryOf } from "../revision/versions.ts";

/** How a project file is brought into an editor by hand. */
const BY_HAND = {
  finalcut: "choose File, then Import, then XML",
  premiere: "choose File, then Import",
  resolve: "choose File, then Import, then Timeline",
} as const;

/**
 * Works as a set that keeps its order: a gap added twice stays once, so "render-unverified" from
 * two steps counts as one in the number that finish hands to its step. Changes the delivery's own
 * list in place.
 */
export function addGap({ gaps }: Delivery, gap: string): void {
  if (!gaps.includes(gap)) gaps.push(gap);
}

/**
 * Gaps have to be added before this is called, because the list is copied near the top and its
 * length goes into the step. If the run cannot take "finish" from the state it is in, nothing is
 * stamped, shown or sent. A run without a delivery gets an empty one first.
 */
export function finish(lane: Lane, run: EditRun): void {
  const delivery = (run.delivery ??= { gaps: [] });
  const { movie } = delivery;
  const imported = delivery.import?.status ?? null;
  const isUnverified = imported === "unverified";
  const left = [...delivery.gaps];
  // An unverified import is counted apart from the gaps. With no gaps and an import that was not
  // seen, the step gets gaps 0 and unverified 1.
  const ending = { type: "finish", gaps: left.length, unverified: isUnverified ? 1 : 0 };
  if (!step(lane, run, ending).ok) return;
  run.deliveredAt = lane.deps.clock.now();
  void persist(lane, run);
  for (const earlier of ancestryOf(lane, run)) {
    if (!earlier.undone) continue;
    delete earlier.undone; // what was delivered last is the edit now, and these led to it
    void persist(lane, earlier);
  }
  const unseen = isOther(run) ? "import-unconfirmed" : "import-unverified";
  // The unseen import goes into a new list and not into delivery.gaps. With "qc-failed" open and
  // an unverified import into Premiere, the record, the line and the card get "qc-failed" and
  // "import-unconfirmed", while the message sent at the end carries "qc-failed" alone.
  const gaps = isUnverified ? [...left, unseen] : left;
  record(lane, run, { type: "postcondition", ...(imported && { verdict: imported }), gaps });

  // Kept means that nothing was tried outside the app's own editor: no import has a status, not
  // even "declined", and there is no movie.
  const isKept = run.importStep === "editor" && !imported && !movie;
  if (isKept && run.studio) void keepTimeline(lane, run);
  // The id is removed by the same call that tests it, so a hush covers one ending. It silences the
  // line, the card and the proof. The record and the message go out regardless.
  if (!lane.hushed.delete(run.id)) {
    const line = endLine(run, delivery, { gaps, isKept });
    // Has to come before the test of lane.cards[0] below, which asks whether the front card
    // belongs to this run.
    showEnd(lane, run, delivery, { gaps, isKept });
    // The card says as much, but not how to bring in by hand what Moxel was not to bring in.
    const isOnCard = lane.cards[0]?.runId === run.id && imported !== "declined";
    tell(lane, run, line, true, isOnCard ? { notice: line } : {});
    if (!isKept) void offerProof(lane, run);
  }
  lane.deps.send({
    type: "delivered",
    runId: run.id,
    state: run.state,
    gaps: left,
    import: imported,
    movie: movie?.name ?? null,
    ...(isKept && { editor: true }),
  });
}

/**
 * What the spoken line and the card are both built from, so that they agree. The gaps here include
 * the unseen import.
 */
interface End {
  gaps: readonly string[];
  /** The edit stays in the app's own editor. */
  isKept: boolean;
}

/**
 * An edit with no editor set counts as Final Cut Pro, which matches the "finalcut" default in
 * placeLine and showEnd.
 */
const isOther = ({ editor }: EditRun): boolean => editor === "premiere" || editor === "resolve";
/**
 * The name from the delivery goes before the one on the run, since the delivery tells what was
 * handed over.
 */
const projectOf = (run: EditRun, { project }: Delivery): string =>
  project ?? run.project ?? "your edit";
const libraryOf = (run: EditRun, { library }: Delivery): string =>
  libraryNameOf(library ?? run.library ?? "");

/**
 * Reads run.state, so the finish step must have been taken before: open gaps are put into words
 * only in "delivered-with-gaps". Parts that are empty or null drop out, and a clean delivery with
 * a movie gives the movie's sentence alone.
 */
function endLine(run: EditRun, delivery: Delivery, { gaps, isKept }: End): string {
  const lines = linesFor(run.lang);
  const kept = run.movieAsked ? lines.inEditorMovie : lines.inEditor;
  const stillOpen = run.state === "delivered-with-gaps" && openWords(gaps, lines);
  const open = stillOpen && lines.gaps(stillOpen);
  return [isKept ? kept : placeLine(run, delivery), open, delivery.noBroll, delivery.loudness]
    .filter(Boolean)
    .join(" ");
}

/**
 * A movie wins over whatever became of the import. Without one the import's status decides, and
 * "unverified" and "failed" share the same careful wording. No status at all falls through to the
 * line about the file in its folder.
 */
function placeLine(run: EditRun, delivery: Delivery): string {
  const lines = linesFor(run.lang);
  const { editor = "finalcut", outDir = "" } = run;
  const folder = basename(outDir);
  const label = EDITOR_LABELS[editor];
  const project = projectOf(run, delivery);
  const { movie } = delivery;
  if (movie) return lines.movieReady(movie.name, folder);
  switch (delivery.import?.status ?? "none") {
    case "declined":
      return isOther(run)
        ? lines.notImportedIn(folder, label, BY_HAND[editor])
        : lines.notImported(folder);
    case "verified":
      return isOther(run)
        ? lines.deliveredIn(project, label)
        : lines.delivered(project, libraryOf(run, delivery));
    case "unverified":
    case "failed":
      return isOther(run) ? lines.handedTo(project, label) : lines.handed(project);
    default:
      return lines.deliveredFile(folder);
  }
}

/**
 * The file is offered on the card only if there is one and the edit is nowhere else: no movie, not
 * kept, not verified in an editor. A declined import with a project file therefore ends as
 * "done-file", and the same edit with a verified import as "done-project".
 */
function showEnd(lane: Lane, run: EditRun, delivery: Delivery, { gaps, isKept }: End): void {
  const { editor = "finalcut", outDir = "", finalCut, importable } = run;
  const { movie, checks, verdict } = delivery;
  const label = EDITOR_LABELS[editor];
  const isIn = delivery.import?.status === "verified";
  const isFile = !movie && !isKept && !isIn && delivery.file !== undefined;
  const card = doneCard({
    project: projectOf(run, delivery),
    library: isIn ? (isOther(run) ? label : libraryOf(run, delivery)) : null,
    movie: movie ?? null,
    file: isFile ? { folder: basename(outDir), editor: label } : null,
    passed: checks?.passed ?? 0,
    failed: checks?.failed ?? [],
    blocked: [...(run.cant ?? []), ...(delivery.noBroll ? ["cutaways from your own footage"] : [])],
    gaps,
    loudness: delivery.loudness ?? null,
    onWindows: lane.deps.flags().pc,
    ...(isKept && {
      inEditor: true,
      isNewVersion: ancestryOf(lane, run).length > 0,
      finalCut: Boolean(importable && finalCut && verdict),
    }),
  });
  // The order is the precedence: a movie first, then the app's own editor, then the file. What is
  // left is a project in its editor.
  const kind = movie ? "done" : isKept ? "done-editor" : isFile ? "done-file" : "done-project";
  showCard(lane, run, kind, card);
}
