/**
 * NAME     kept-edit: the edit that stays in the app's own editor, and opens there again
 */
import type { Lane } from "../context.ts";
import { canMean } from "../revision/film-in-front.ts";
import { deliveredRuns, isDelivered, isSuperseded, versionsOf } from "../revision/versions.ts";
import { namesEdit, RECENT_MS } from "#main/editing/gates/run/revision-target.ts";
import type { EditRun } from "../run/run-record.ts";

function isInEditor(lane: Lane, run: EditRun): boolean {
  const isKept = run.importStep === "editor" && isDelivered(run);
  return isKept && !run.undone && !isSuperseded(lane, run);
}

export function opensInEditor(lane: Lane, run: EditRun): boolean {
  return lane.deps.openEditor !== null && isInEditor(lane, run);
}

/** The one delivered last comes first. */
function editsInEditor(lane: Lane): EditRun[] {
  return [...lane.runs.values()]
    .filter((run) => isInEditor(lane, run))
    .toSorted((a, b) => (b.deliveredAt ?? 0) - (a.deliveredAt ?? 0));
}

export function keptInEditor(lane: Lane): boolean {
  return editsInEditor(lane).length > 0;
}

export interface KeptEdit {
  runId: string;
  recent: boolean;
  /** The words say its name. */
  named?: true;
  /** Another edit is meant: a newer one, or the one named, that went elsewhere, for example into Premiere Pro. */
  overtaken?: true;
}

/** The edit that the words name, or else the newest of the film in front. Null while none can open. */
export function editorTarget(lane: Lane, words = "", scene: unknown = null): KeptEdit | null {
  const fits = (run: EditRun) => canMean(run, words, scene);
  const kept = lane.deps.openEditor ? editsInEditor(lane).filter(fits) : [];
  const isNamed = ({ delivery, project }: EditRun) =>
    namesEdit(words, delivery?.project ?? project ?? "");
  const named = kept.find(isNamed);
  const run = named ?? kept[0];
  if (!run) return null;
  const { id, jobId, deliveredAt = 0 } = run;
  const isOvertaken = deliveredRuns(lane)
    .filter(fits)
    .some((other) => {
      const isNewer = (other.deliveredAt ?? 0) > deliveredAt;
      const isMeant = named ? isNamed(other) && isNewer : isNamed(other) || isNewer;
      return other.jobId !== jobId && isMeant;
    });
  return {
    runId: id,
    recent: lane.deps.clock.now() - deliveredAt < RECENT_MS,
    ...(named && { named: true }),
    ...(isOvertaken && { overtaken: true }),
  };
}

/** `error` names the switch in Settings that keeps the editor closed. */
export async function showInEditor(
  lane: Lane,
  runId: string,
): Promise<{ ok: boolean; error?: "off" | "studio-off" }> {
  const open = lane.deps.openEditor;
  const asked = lane.runs.get(runId);
  // A later version may stand in its place.
  const run = versionsOf(lane, asked?.jobId).findLast(({ undone }) => !undone) ?? asked;
  if (!open || run?.importStep !== "editor" || !isDelivered(run)) return { ok: false };
  if (await open(run.id).catch(() => false)) return { ok: true };
  const { enabled, studio } = lane.deps.flags();
  if (!enabled) return { ok: false, error: "off" };
  return studio ? { ok: false } : { ok: false, error: "studio-off" };
}
