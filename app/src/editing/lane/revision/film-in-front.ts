/**
 * NAME     film-in-front: whether words can be about a finished edit, with another film in front
 * PURPOSE  "Cut the pauses out of my video" means the film that the user's editor shows, not the last one that was edited.
 */
import { namesEdit } from "#main/editing/gates/run/revision-target.ts";
import { clipFromScene } from "#main/editing/locate/index.ts";
import { observedFrom } from "#main/editing/operator-wiring/observed.ts";
import { isRecord, toText } from "#main/shared/values.ts";
import { kindOfApp } from "#main/shared/video-request/apps.ts";
import { namesRecording } from "#main/shared/video-request/edit-asked.ts";
import { type EditRun, runName } from "../run/run-record.ts";

/** The title of the project, or the clip in the timeline. Null where neither can be read. */
export function filmInFront(scene: unknown): string | null {
  if (!isRecord(scene) || kindOfApp(toText(scene["app"])) !== "editor") return null;
  const title = toText(scene["windowTitle"]);
  const project = / - ./.test(title) ? title.replace(/ ?\*$/, "") : ""; // else it names only the app
  return toText(scene["docTitle"]) || project || clipFromScene(scene)?.base || null;
}

export function canMean(run: EditRun, words: string, scene: unknown): boolean {
  const film = filmInFront(scene);
  if (film === null || film === run.askedOver || showsRecording(scene, run)) return true;
  if (namesEdit(words, run.delivery?.project ?? run.project ?? "")) return true;
  // "Make it shorter", said in the editor that the edit went into, is about the edit.
  return run.importStep !== "editor" && !namesRecording(words);
}

function showsRecording(scene: unknown, run: EditRun): boolean {
  const bundles = isRecord(scene) ? [toText(scene["app"])] : [];
  const look = { project: runName(run), listsProjects: true, bundles };
  return observedFrom(scene, look).project !== null;
}
