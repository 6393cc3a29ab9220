/**
 * NAME     finish: ends a delivery, and says where the edit is and what is left to do
 */
import { basename, dirname, extname } from "node:path";
import { doneCard, gapWords, linesFor } from "#main/editing/cards/index.ts";
import type { LineTable } from "#main/editing/cards/lines/en.ts";
import { libraryNameOf } from "#main/editing/fcp/inventory/index.ts";
import { EDITOR_LABELS } from "#main/jobs/video-options/editors.ts";
import { dropCards, showCard } from "../cards/card-queue.ts";
import { tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";
import { record, step } from "../run/run-steps.ts";
import { deliveryView } from "../run/run-view.ts";

/**
 * Closes the run first, and only then speaks, shows the card and sends the event. If the step is
 * refused, nothing is said, shown or sent.
 */
export function finish(lane: Lane, run: EditRun): void {
  const { delivery, editor = "finalcut", outDir = "" } = run;
  const imported = delivery?.import?.status ?? null;
  const isUnverified = imported === "unverified";
  const left = delivery?.gaps ?? [];
  // An unverified import is told to the user as a gap but counted apart from the others. With one
  // gap, `captions-failed`, and an unverified import, the user hears of two, while the step gets
  // `gaps: 1, unverified: 1`.
  const gaps = isUnverified ? [...left, "import-unverified"] : left;
  const ending = { type: "finish", gaps: left.length, unverified: isUnverified ? 1 : 0 };
  if (!step(lane, run, ending).ok) return;
  run.deliveredAt = lane.deps.clock.now();
  const lines = linesFor(run.lang);
  const folder = basename(outDir);
  const open = gaps.length > 0 ? ` ${lines.gaps(gapWords(gaps, lines))}` : "";
  const project = delivery?.project ?? run.project ?? "your edit";
  const library = libraryNameOf(delivery?.target?.library ?? "");
  tell(lane, run, doneLine(lines, { imported, project, library, folder }) + open, true);
  const label = EDITOR_LABELS[editor];
  const isIn = imported === "verified";
  // Once the import is verified the card no longer points to the file. Otherwise a file puts the
  // card up as `done-file`, the kind that `projectFileAction` takes down after opening it.
  const file = delivery?.file && !isIn ? { folder, editor: label } : null;
  const card = doneCard({
    project,
    library: isIn ? library : null,
    file,
    blocked: run.cant ?? [],
    gaps,
  });
  showCard(lane, run, file ? "done-file" : "done-project", card);
  // `run.state` is read after the step, so it is the state the run ended in. The gaps are copied,
  // so one added later doesn't change what was sent.
  lane.deps.send({
    type: "delivered",
    runId: run.id,
    state: run.state,
    gaps: [...left],
    import: imported,
    movie: delivery ? (deliveryView(delivery)["movie"] ?? null) : null,
  });
}

function doneLine(
  lines: LineTable,
  edit: { imported: string | null; project: string; library: string; folder: string },
): string {
  // Both `unverified` and `failed` mean that Final Cut did open the file, so the edit counts as
  // handed over. A refused import, or none, falls through to the line that names the folder.
  const { imported, project, library, folder } = edit;
  if (imported === "declined") return lines.notImported(folder);
  if (imported === "verified") return lines.delivered(project, library);
  const isHanded = imported === "unverified" || imported === "failed";
  return isHanded ? lines.handed(project) : lines.deliveredFile(folder);
}

/** Only a project file that lies in the edit's own folder is ever opened. */
export async function projectFileAction(
  lane: Lane,
  runId: string,
  how: "open" | "reveal",
): Promise<{ ok: boolean; error?: string }> {
  const run = lane.runs.get(runId);
  const file = run?.delivery?.file;
  // The folders are compared as plain text, so the file must lie directly in `outDir`: with
  // `/a/Talk` as that folder, `/a/Talk/old/cut.fcpxml` is refused.
  if (!run || !file || dirname(file) !== run.outDir || !/^\.(?:fcpxml|xml)$/i.test(extname(file))) {
    return { ok: false, error: "no-file" };
  }
  const ok = await (how === "open" ? lane.deps.openFile(file) : lane.deps.revealFile(file));
  record(lane, run, { type: "fact", fact: `${how}-project`, met: ok });
  // Revealing the file, or failing to open it, leaves the card up for another try.
  if (ok && how === "open") dropCards(lane, runId, "done-file");
  return { ok };
}
