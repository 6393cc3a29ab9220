/**
 * NAME     delivered-words: words about a delivered edit that need no new version of it
 * PURPOSE  What was left out of a delivery, or is still there, costs nothing.
 * SCOPE    onDelivered, for words said over the edit's editor
 */
import { linesFor } from "#main/editing/cards/index.ts";
import { libraryNameOf } from "#main/editing/fcp/inventory/index.ts";
import { namesProject } from "#main/editing/gates/run/revision-target.ts";
import { observedFrom } from "#main/editing/operator-wiring/observed.ts";
import { normalize } from "#main/jobs/gates/spoken-answer/index.ts";
import { FINAL_CUT_BUNDLES } from "#main/jobs/video-options/editors.ts";
import { isRecord, recordsIn } from "#main/shared/values.ts";
import { studioStep } from "#page/lib/common/studio-words.ts";
import { reply, tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import { canExportLater, exportLater } from "../export/later-export.ts";
import { leftFor, projectFileAction } from "../export/result-actions.ts";
import { revert } from "../revision/revert.ts";
import { ancestryOf, deliveredRuns, isDelivered } from "../revision/versions.ts";
import { type EditRun, runName } from "../run/run-record.ts";
import { newest } from "./run-words.ts";

const OPENERS =
  "(?:(?:ok|okay|yes|so|now|then|and|also|well|right|actually|please|just|can you|could you) )*";
const ENDS = "(?: (?:now|then|please|after all|for me|too))*";
const EDIT =
  "(?:it|this|that|(?:the|my|this|that) (?:(?:finished|final|whole) )?(?:edit|project|movie|film|video))";
const PLACE = "(?:(?:in|into|to) (?:(?:my|the) )?(?:library|final cut(?: pro)?)|in)";

const asks = (words: string) => new RegExp(`^${OPENERS}(?:${words})${ENDS}$`);
const ADD_RE = asks(`(?:add|import|put|bring) ${EDIT}(?: ${PLACE})?`);
const EXPORT_RE = asks(`(?:export|render) ${EDIT}(?: as (?:a|an) (?:movie|mp4|mov|file))?`);
const BEFORE_RE = asks(
  "(?:(?:go|switch) back to|return to|bring back|restore) (?:the |my )?" +
    "(?:(?:previous|last|old|earlier) (?:version|edit|cut)|version before(?: (?:this|that)(?: one)?)?)" +
    "|undo (?:the|that|my) (?:last )?change",
);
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
    (await addLeft(lane, text, over)) || exportMovie(lane, text, over) || goBack(lane, text, over)
  );
}

/** "Put it in Final Cut after all": the project was kept out when it was finished. */
async function addLeft(lane: Lane, text: string, { finalCutFront }: Over): Promise<boolean> {
  // "Add this to my project" may be about any app's project.
  const namesEditor = studioStep(text) === "final-cut" && FINAL_CUT_RE.test(text);
  if (!namesEditor && !(finalCutFront && ADD_RE.test(normalize(text)))) return false;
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

function exportMovie(lane: Lane, text: string, over: Over): boolean {
  if (!over.finalCutFront || !EXPORT_RE.test(normalize(text))) return false;
  const run = inFront(lane, over, canExportLater);
  if (run) exportLater(lane, run);
  return run !== undefined;
}

/** Undo shows the version before in the app's own editor. In Final Cut Pro, it is still in the library. */
async function goBack(lane: Lane, text: string, over: Over): Promise<boolean> {
  if (!over.finalCutFront || !BEFORE_RE.test(normalize(text))) return false;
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
