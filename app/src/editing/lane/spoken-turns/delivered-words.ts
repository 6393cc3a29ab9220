/**
 * NAME     delivered-words: words about a delivered edit that need no new version of it
 * PURPOSE  What was left out of a delivery, or is still there, costs nothing.
 * SCOPE    onDelivered, for words said over the edit's editor
 */
import { linesFor } from "#main/editing/cards/index.ts";
import { libraryNameOf } from "#main/editing/fcp/inventory/index.ts";
import { namesProject } from "#main/editing/gates/run/revision-target.ts";
import { observedFrom } from "#main/editing/operator-wiring/observed.ts";
import { wantsMovie } from "#main/editing/intake/movie-ask.ts";
import { FINAL_CUT_BUNDLES } from "#main/jobs/video-options/editors.ts";
import { whole } from "#main/shared/patterns.ts";
import { isRecord, recordsIn } from "#main/shared/values.ts";
import { readOrder } from "#main/shared/video-request/edit-asked.ts";
import { studioStep } from "#page/lib/common/studio-words.ts";
import { reply, tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import { canExportLater, exportLater } from "../export/later-export.ts";
import { leftFor, projectFileAction } from "../export/result-actions.ts";
import { revert } from "../revision/revert.ts";
import { ancestryOf, deliveredRuns, isDelivered } from "../revision/versions.ts";
import { type EditRun, runName } from "../run/run-record.ts";
import { newest } from "./run-words.ts";

const ADD_RE = whole`(?:add|import|put|bring) (?:it|this|that|(?:the|my|this|that) (?:finished )?(?:edit|project|movie|film|video))
  (?: (?:in|into|to) (?:(?:my|the) )?(?:library|final cut(?: pro)?)| in)?(?: after all)?`;
const APP_NAME_RE = /^final cut pro$/i;
export const FINAL_CUT_RE = /\b(?:final ?cut|fcpx?)\b/i;

export interface Over {
  /** The project that Final Cut Pro shows. */
  front?: string | null;
  finalCutFront?: boolean;
  /** What was on the screen. */
  scene?: unknown;
  language?: string | null;
}

/** Returns false for words that are about nothing of the kind. */
export async function onDelivered(lane: Lane, text: string, over: Over): Promise<boolean> {
  return (
    (await addLeft(lane, text, over)) ||
    (await exportMovie(lane, text, over)) ||
    goBack(lane, text, over)
  );
}

/** "Put it in Final Cut after all": the project was kept out when it was finished. */
async function addLeft(lane: Lane, text: string, { finalCutFront }: Over): Promise<boolean> {
  // "Add this to my project" may be about any app's project.
  const namesEditor = studioStep(text) === "final-cut" && FINAL_CUT_RE.test(text);
  if (!namesEditor && !(finalCutFront && ADD_RE.test(readOrder(text)))) return false;
  const isAsked = [...lane.runs.values()].some(({ state }) => state === "waiting-for-you");
  const recent = namesEditor ? [...lane.runs.values()] : deliveredRuns(lane);
  const left = isAsked
    ? undefined
    : newest(lane, (run) => recent.includes(run) && !run.undone && leftFor(run) !== null);
  if (left) await projectFileAction(lane, left.id, "open");
  return left !== undefined;
}

/** The edit that Final Cut Pro shows. Where nothing tells what it shows, the last one. */
function inFront(lane: Lane, over: Over, test: (run: EditRun) => boolean): EditRun | undefined {
  const edits = deliveredRuns(lane, over.front).filter(test);
  return newest(lane, (run) => edits.includes(run) && isShown(run.delivery?.project ?? "", over));
}

/** Its window may have only the app's name. The project's then stands above the timeline. */
function isShown(project: string, { front, scene }: Over): boolean {
  if (!project) return false;
  if (front && !APP_NAME_RE.test(front)) return namesProject(front, project);
  if (!isRecord(scene) || recordsIn(scene["targets"]).length === 0) return true;
  const look = { project, listsProjects: true, bundles: FINAL_CUT_BUNDLES };
  return observedFrom(scene, look).project !== null;
}

async function exportMovie(lane: Lane, text: string, over: Over): Promise<boolean> {
  if (!over.finalCutFront || studioStep(text) !== "export" || !wantsMovie(text)) return false;
  const run =
    inFront(lane, over, canExportLater) ??
    ((await isNoneOpen(lane, over)) ? inFront(lane, {}, canExportLater) : undefined);
  if (run) exportLater(lane, run);
  return run !== undefined;
}

/** An import opens no project. One of the user's may be open. */
async function isNoneOpen({ deps }: Lane, { front, scene }: Over): Promise<boolean> {
  if (front && !APP_NAME_RE.test(front)) return false;
  const read = await deps.inventory().catch(() => null);
  if (!read?.ok || read.truncated) return false;
  const events = read.libraries.flatMap((library) => library.events);
  const projects = events.flatMap((event) => event.projects);
  const isOpen = (project: string) =>
    observedFrom(scene, { project, listsProjects: true, bundles: FINAL_CUT_BUNDLES }).project;
  return projects.length > 0 && !projects.some(({ name }) => isOpen(name));
}

/** Undo shows the version before in the app's own editor. In Final Cut Pro, it is still in the library. */
async function goBack(lane: Lane, text: string, over: Over): Promise<boolean> {
  // Final Cut Pro has an "undo" of its own.
  const goesBack = studioStep(text) === "undo" && /version|change/i.test(text);
  if (!over.finalCutFront || !goesBack) return false;
  const shown = inFront(lane, over, (run) => ancestryOf(lane, run).some(isDelivered));
  const before = shown && ancestryOf(lane, shown).find(isDelivered);
  if (!shown || !before) return false;
  if (shown.importStep === "editor" && (await revert(lane, shown.id)).ok) {
    reply(lane, before, over.language, ({ inEditor }) => inEditor);
    return true;
  }
  const { project = runName(before), library } = before.delivery ?? {};
  const place = before.delivery?.import?.status === "verified" ? libraryNameOf(library ?? "") : "";
  const lines = linesFor(over.language ?? before.lang);
  tell(lane, before, lines.versionBefore(project, place));
  return true;
}
