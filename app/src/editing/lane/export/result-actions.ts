/**
 * NAME     result-actions: what the user does with a delivered edit
 * NOTES    Opens only files in the edit's own folder, the movie that the user saved from the Edit Studio, and Final Cut.
 */
import { existsSync } from "node:fs";
import { access, stat } from "node:fs/promises";
import { dirname, extname, parse } from "node:path";
import { linesFor } from "#main/editing/cards/index.ts";
import { findFinalCut } from "#main/editing/fcp/find-final-cut.ts";
import { findEvent } from "#main/editing/fcp/import-event.ts";
import { EVENT_NAME } from "#main/editing/intake/library.ts";
import type { Refused, Yes } from "#main/jobs/runner/types.ts";
import { EDITOR_LABELS } from "#main/jobs/video-options/editors.ts";
import { dropCards } from "../cards/card-queue.ts";
import { dropQuestions, tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import { afterImport } from "../delivery/after-import.ts";
import { isDelivered } from "../revision/versions.ts";
import type { EditRun } from "../run/run-record.ts";
import { persist, record } from "../run/run-steps.ts";
import { canTell } from "../story/import.ts";
import { MOVIE_RE, offerExport } from "./export.ts";
import { addGap, finish } from "./finish.ts";

export async function openMovie(
  lane: Lane,
  runId: string,
): Promise<{ ok: boolean; error?: "no-movie" }> {
  const run = lane.runs.get(runId);
  const file = run && movieOf(run);
  if (!run || !file) {
    if (run) tell(lane, run, linesFor(run.lang).noMovie);
    return { ok: false, error: "no-movie" };
  }
  dropCards(lane, runId, "done");
  const ok = await lane.deps.openFile(file);
  record(lane, run, { type: "fact", fact: "open-movie", met: ok });
  if (ok) return { ok };
  const { movieAway, noMovie } = linesFor(run.lang);
  tell(lane, run, (await isDriveAway(file)) ? movieAway : noMovie);
  return { ok, error: "no-movie" };
}

/** An editor's movie counts only in the edit's own folder. */
function movieOf({ delivery, outDir, savedMovie }: EditRun): string | null {
  const exported = delivery?.movie?.file;
  const isOwn = exported !== undefined && dirname(exported) === outDir;
  const file = isOwn ? exported : savedMovie;
  return file !== undefined && MOVIE_RE.test(file) ? file : null;
}

/** A drive that is not connected may still hold the file. */
function isDriveAway(file: string): Promise<boolean> {
  const drive = /^\/Volumes\/[^/]+/.exec(file)?.[0] ?? parse(file).root;
  return access(drive).then(
    () => false,
    () => true,
  );
}

export const hasMovie = ({ delivery, savedMovie }: EditRun): boolean =>
  delivery?.movie !== undefined || savedMovie !== undefined;

/**
 * The edit whose movie was exported last, also if its drive is not connected. A movie that is gone counts only if no
 * other is left.
 */
export async function lastExported(lane: Lane): Promise<EditRun | undefined> {
  const dated = [...lane.runs.values()].filter(hasMovie).map(async (run) => {
    return { run, at: await exportedAt(run) };
  });
  const [last] = (await Promise.all(dated)).toSorted((a, b) => b.at - a.at);
  return last?.run;
}

async function exportedAt(run: EditRun): Promise<number> {
  const file = movieOf(run);
  if (!file) return 0;
  const facts = await stat(file).catch(() => null);
  if (facts) return facts.mtimeMs;
  return (await isDriveAway(file)) ? (run.savedMovieAt ?? run.deliveredAt ?? 0) : 0;
}

/** The user exported a version from the Edit Studio. */
export function movieSaved(lane: Lane, runId: string, file: string): void {
  const run = lane.runs.get(runId);
  if (!run) return;
  for (const other of lane.runs.values()) {
    if (other === run || other.savedMovie !== file) continue;
    delete other.savedMovie; // replaced by this one
    delete other.savedMovieAt;
    void persist(lane, other);
  }
  run.savedMovie = file;
  run.savedMovieAt = lane.deps.clock.now();
  void persist(lane, run);
  lane.deps.send({ type: "movie-saved", runId });
}

/** An import in one of these states may have brought the project into the editor. */
const MAY_BE_IN: ReadonlySet<string> = new Set(["sent", "verified", "unverified", "failed"]);

/** The editor that a delivered project was kept out of, and can still be opened in. Null if this computer has none. */
export function leftFor(run: EditRun): string | null {
  const { delivery, editor = "finalcut", importable, importStep } = run;
  if (!isDelivered(run) || !importable || importStep === "editor" || !delivery?.file) return null;
  return MAY_BE_IN.has(delivery.import?.status ?? "") ? null : EDITOR_LABELS[editor];
}

/** The editor that a delivered edit can be opened in. */
export const opensIn = (run: EditRun): string | null =>
  mayBeInFinalCut(run) ? EDITOR_LABELS.finalcut : leftFor(run);

function mayBeInFinalCut(run: EditRun): boolean {
  const { delivery, editor = "finalcut" } = run;
  return isDelivered(run) && editor === "finalcut" && MAY_BE_IN.has(delivery?.import?.status ?? "");
}

/**
 * Opens the library that has the edit already, because Final Cut would import its file once more. Returns false when
 * the edit is not there, or its library doesn't open.
 */
async function showInFinalCut(lane: Lane, run: EditRun): Promise<boolean> {
  const { delivery, finalCut } = run;
  const maybeThere = delivery?.isOpened === true || mayBeInFinalCut(run);
  if (!maybeThere || !(await isStillThere(lane, run))) return false;
  const library = delivery?.library ?? run.library;
  if (library && (await lane.deps.openFile(library))) return true;
  const tools = lane.deps.finalCut;
  const app = tools && (await findFinalCut({ ...tools, ...(finalCut && { ids: [finalCut] }) }));
  return app !== null && (await lane.deps.openFile(app.appPath));
}

/** The user can turn down an import in Final Cut, or delete the project. */
async function isStillThere(lane: Lane, { delivery, library = null }: EditRun): Promise<boolean> {
  const { event = EVENT_NAME, project, projects = project ? [project] : [] } = delivery ?? {};
  const place = { library: delivery?.library ?? library, event };
  const inventory = await lane.deps.inventory(place).catch(() => null);
  if (!canTell(inventory)) return true;
  const found = findEvent(inventory, { ...place, projects });
  return found !== null && (projects.length === 0 || found.projects.length > 0); // sorted clips have none
}

/** The card stays while the file didn't open. */
export async function projectFileAction(
  lane: Lane,
  runId: string,
  how: "open" | "reveal",
): Promise<{ ok: boolean; error?: "no-file" }> {
  const run = lane.runs.get(runId);
  if (run && how === "open" && (await showInFinalCut(lane, run))) {
    dropCards(lane, runId, "done-file");
    return { ok: true };
  }
  const { delivery } = run ?? {};
  const file = delivery?.file;
  if (!run || !file || dirname(file) !== run.outDir || !/^\.(?:fcpxml|xml)$/i.test(extname(file))) {
    return { ok: false, error: "no-file" };
  }
  const lines = linesFor(run.lang);
  if (!existsSync(file)) {
    tell(lane, run, lines.noProjectFile);
    return { ok: false, error: "no-file" };
  }
  const { openProject, revealFile } = lane.deps;
  const ok = await (how === "open"
    ? openProject(file, run.editor ?? "finalcut")
    : revealFile(file));
  record(lane, run, { type: "fact", fact: `${how}-project`, met: ok });
  if (ok && how === "open") {
    dropCards(lane, runId, "done-file");
    if ((run.editor ?? "finalcut") === "finalcut") delivery.isOpened = true;
    void persist(lane, run);
  }
  if (!ok) tell(lane, run, lines.editorRefused);
  return { ok };
}

/**
 * The answer to whether an edit's movie is still to be exported. A yes only puts the export's own card up:
 * its tap is the consent.
 */
export function exportAnswer(
  lane: Lane,
  { runId, yes, via }: { runId: string; yes: boolean; via: Yes },
): { ok: true; offered: boolean } | Refused {
  const run = lane.runs.get(runId);
  if (run?.state !== "delivering" || !run.exportAsked || !run.delivery) {
    return { ok: false, error: "not-asked" };
  }
  run.exportAsked = false;
  dropQuestions(lane, runId, "export");
  dropCards(lane, runId, "export");
  record(lane, run, { type: "answer", kind: "export", choice: yes ? "yes" : "no", via });
  if (!yes) {
    run.delivery.export = { status: "declined" };
    addGap(run.delivery, "export-declined");
    finish(lane, run);
    return { ok: true, offered: false };
  }
  const canOffer = lane.deps.flags().agentMode && lane.deps.operator?.isBusy() === false;
  void (canOffer ? offerExport(lane, run) : afterImport(lane, run));
  return { ok: true, offered: canOffer };
}
