/**
 * NAME     chooser: feeds the main window's chooser of cutaways, with their pictures
 */
import {
  type ProposalRow,
  proposalRows,
  readClipNeed,
  type Thumb,
} from "#main/editing/broll/index.ts";
import type { NeedContext, Refused } from "#main/jobs/runner/types.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import type { Lane } from "../context.ts";
import { type EditRun, MAX_USED } from "../run/run-record.ts";
import { persist } from "../run/run-steps.ts";

const log = createLog("editing");

const NOT_ASKED: Refused = { ok: false, error: "not-asked" };

/**
 * The chooser can be opened and filled only while the run waits for this answer and still holds a
 * set. Both callers turn null into "not-asked", for example once the answer was taken.
 */
function waiting(lane: Lane, runId: string) {
  const run = lane.runs.get(runId);
  return run?.state === "awaiting-broll" && run.broll ? { run, set: run.broll } : null;
}

/** Brings the chooser up in the main window. */
export function brollOpen(lane: Lane, runId: string): { ok: true } | Refused {
  const asked = waiting(lane, runId);
  if (!asked) return NOT_ASKED;
  lane.deps.send({ type: "broll-open", runId, hash: asked.set.set_hash });
  attempt(() => lane.deps.openBrollChooser(runId));
  return { ok: true };
}

export interface BrollView {
  ok: true;
  runId: string;
  name: string | null;
  /**
   * Has to come back as set_hash with the answer; if the set was replaced meanwhile, the lane
   * refuses with "other-set".
   */
  hash: string;
  rows: (ProposalRow & { thumb: Thumb | null })[];
}

export function brollView(lane: Lane, runId: string): BrollView | Refused {
  const asked = waiting(lane, runId);
  if (!asked) return NOT_ASKED;
  const { run, set } = asked;
  const rows = proposalRows(set).map((row) => ({ ...row, thumb: thumbOf(lane, run, row) }));
  return { ok: true, runId, name: run.name ?? null, hash: set.set_hash, rows };
}

/**
 * A row without a clip, or a run without a job, has no picture. A missing src_in_s takes the
 * picture at 0 s.
 */
function thumbOf(lane: Lane, { jobId }: EditRun, { clipId, src_in_s }: ProposalRow): Thumb | null {
  return jobId && clipId ? lane.deps.broll.thumb(jobId, clipId, src_in_s ?? 0) : null;
}

/** For the job runner, which has checked that the user chose the clip's folder. */
export async function brollSheetNeed(lane: Lane, need: UnknownRecord, context: NeedContext) {
  // The error goes on to the job runner after it is logged, and the run isn't marked as having
  // seen a clip.
  const sheet = await lane.deps.broll.drawSheet(need, context).catch((error: unknown) => {
    log.warn("a clip gives no cutaways:", error);
    throw error;
  });
  const run = lane.runs.get(lane.byJob.get(context.jobId) ?? "");
  // Saved for the first readable clip only; later ones find the mark already set.
  if (run && !run.brollSeen) {
    run.brollSeen = true;
    void persist(lane, run);
  }
  const clip = readClipNeed(need);
  if (run?.studio && clip) keepClip(lane, run, clip);
  return sheet;
}

/** The Edit Studio may play the clip once its cutaway is accepted. */
function keepClip(lane: Lane, run: EditRun, { clip, file }: { clip: string; file: string }): void {
  const clips = (run.brollClips ??= {});
  if (clips[clip] === file) return;
  // The limit stops new clips only. A known clip may still change its file when the list is full,
  // since the count stays the same.
  if (clips[clip] === undefined && Object.keys(clips).length >= MAX_USED) return;
  clips[clip] = file;
  void persist(lane, run);
}
