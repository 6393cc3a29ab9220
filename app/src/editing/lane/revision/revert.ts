/**
 * NAME     revert: Undo, Redo and a jump to a version of a delivered edit
 * PURPOSE  The editor shows another version from this computer. The job stays as it is, and nothing is paid.
 * SCOPE    revert, and history for what Undo and Redo would show
 */
import { dropCards } from "../cards/card-queue.ts";
import type { Lane } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";
import { persist, record } from "../run/run-steps.ts";
import { keptTimeline } from "./timelines.ts";
import {
  ancestryOf,
  busyWith,
  isDelivered,
  isLatest,
  isSuperseded,
  versionOf,
  versionsOf,
} from "./versions.ts";

export interface VersionItem {
  runId: string;
  version: number;
}
export interface History {
  back: VersionItem | null;
  forward: VersionItem | null;
  versions: (VersionItem & { current: boolean })[];
}
export type RevertTo = "back" | "forward" | number;

const itemOf = (run: EditRun): VersionItem => ({ runId: run.id, version: versionOf(run) });
const isShown = (lane: Lane, run: EditRun): boolean =>
  isDelivered(run) && !run.undone && !isSuperseded(lane, run);

/**
 * Undo follows `parent`, Redo follows the `redo` link that moveTo leaves, and a number looks for
 * that revision. Runs without a revision can't be a target.
 */
function targetOf(lane: Lane, shown: EditRun, to: RevertTo): EditRun | null {
  const others = versionsOf(lane, shown.jobId).filter(
    (run) => run !== shown && run.revision !== undefined,
  );
  if (to === "back") return others.find(({ id }) => id === shown.parent) ?? null;
  if (to === "forward") {
    const next = others.find(({ id }) => id === shown.redo);
    // A link left by an earlier move counts only while its run is still undone and was made from
    // the one shown.
    return next?.undone && next.parent === shown.id ? next : null;
  }
  // Zero and negative numbers match nothing. Where two runs share a revision, the last one in the
  // list is taken.
  return others.findLast(({ revision }) => to >= 1 && revision === to) ?? null;
}

/** The versions that this computer can show. */
async function viewable(lane: Lane, jobId: string): Promise<(run: EditRun) => boolean> {
  // Without a version store, or when its list fails, the set is empty and only the latest version
  // can be shown.
  const kept = new Set((await lane.deps.versions?.list(jobId).catch(() => [])) ?? []);
  return (run) => isLatest(lane, run) || kept.has(versionOf(run));
}

/**
 * All refusals come before moveTo, so a refused call leaves the runs as they were.
 */
export async function revert(
  lane: Lane,
  runId: string,
  to: unknown = "back",
): Promise<({ ok: true } & VersionItem & History) | { ok: false; error: string }> {
  const refused = (error: string) => ({ ok: false as const, error });
  const shown = lane.runs.get(runId);
  if (!shown?.jobId) return refused("no-run");
  if (!isShown(lane, shown)) return refused("not-current");
  if (to !== "back" && to !== "forward" && !Number.isInteger(to)) return refused("no-version");
  const where = to as RevertTo;
  const busy = busyWith(lane, shown.jobId);
  if (busy) return refused(busy);
  const target = targetOf(lane, shown, where);
  if (!target) {
    if (where === "back") return refused("nothing-to-undo");
    return refused(where === "forward" ? "nothing-to-redo" : "no-version");
  }
  const canShow = await viewable(lane, shown.jobId);
  const isHere = canShow(target) && (isLatest(lane, target) || (await keptTimeline(lane, target)));
  if (!isHere) return refused("not-kept");
  // Other work may have run during the awaits above, so the checks are made again. Nothing is
  // awaited from here to moveTo, so their result still holds when the runs change.
  const busyNow = busyWith(lane, shown.jobId);
  if (busyNow) return refused(busyNow);
  if (!isShown(lane, shown) || targetOf(lane, shown, where) !== target) {
    return refused("not-current");
  }
  const changed = moveTo(lane, shown, target);
  record(lane, target, {
    type: "fact",
    fact: "revert",
    why: typeof where === "number" ? "number" : where,
  });
  lane.deps.send({ type: "open-editor", runId: target.id });
  await Promise.all([...changed].map((run) => persist(lane, run)));
  return { ok: true, ...itemOf(target), ...(await history(lane, target.id)) };
}

/** Returns the runs that changed. */
function moveTo(lane: Lane, shown: EditRun, target: EditRun): Set<EditRun> {
  const changed = new Set([target]);
  const now = lane.deps.clock.now();
  const line = [shown, ...ancestryOf(lane, shown)];
  // From version 3 to 1 the line is [3, 2, 1]: 1 gets a link to 2, then 2 gets one to 3. On a Redo
  // the target is not in the line, indexOf gives -1, and no link changes.
  for (let at = line.indexOf(target); at > 0; at -= 1) {
    const [run, later] = [line[at], line[at - 1]];
    if (!run || !later) continue;
    run.redo = later.id; // the way back to where the user was
    changed.add(run);
  }
  // The target and what led to it stand, and the other versions are marked undone. Going from 3 to
  // 2 marks 3; a Redo to 3 clears it again.
  const standing = new Set([target, ...ancestryOf(lane, target)]);
  for (const run of versionsOf(lane, shown.jobId)) {
    if (standing.has(run)) {
      if (run.undone) changed.add(run);
      delete run.undone;
    } else if (!run.undone) {
      run.undone = true;
      changed.add(run);
      dropCards(lane, run.id);
    }
  }
  // After a Redo the run shown before still stands, so the loop above has not dropped its cards.
  dropCards(lane, shown.id);
  target.deliveredAt = now; // a change said now is about this version
  target.updatedAt = now;
  return changed;
}

/**
 * Lists what the store names without loading a timeline, so revert can still answer "not-kept" for
 * an item from here.
 */
export async function history(lane: Lane, runId: string): Promise<History> {
  const shown = lane.runs.get(runId);
  if (!shown?.jobId || !isShown(lane, shown)) return { back: null, forward: null, versions: [] };
  const canShow = await viewable(lane, shown.jobId);
  const itemAt = (to: RevertTo) => {
    const target = targetOf(lane, shown, to);
    return target && canShow(target) ? itemOf(target) : null;
  };
  // Keyed by version, so that of two runs with the same number only the later one is listed.
  const newest = new Map(
    versionsOf(lane, shown.jobId)
      .filter((run) => run.revision !== undefined && canShow(run))
      .map((run) => [versionOf(run), run]),
  );
  return {
    back: itemAt("back"),
    forward: itemAt("forward"),
    versions: [...newest.values()].map((run) => ({ ...itemOf(run), current: run === shown })),
  };
}
