/**
 * NAME     run-approvals: carries the user's consent from an offer to the run that it was given for
 * PURPOSE  One "Run it" is one start: of that task, in that app, on that display, and soon.
 * SCOPE    createRunApprovals. The offers write; the agent takes as it starts a run.
 */
import { helperDeadline } from "#main/platform/io.ts";
import type { Clock } from "#main/shared/clock.ts";

/** Covers the reads of the screen between the user's yes and the start. */
export const RUN_IT_APPROVAL_MS = 30_000;

export interface RunPlace {
  task: string;
  pid: number;
  displayId: number | string | null;
}

interface JobTerms {
  boxMs: number;
  permits: readonly string[];
}

/** Only a full match spends the note. Any request spends the folder. */
export interface ApprovalTakers {
  readonly takeRunItApproval: (run: RunPlace) => boolean;
  readonly takeJobApproval: (
    run: RunPlace & { boxMs: number },
  ) => { ok: true; permits: string[] } | false;
  /** Returns true once for a task that the user stopped before its run could start. */
  readonly takeWithdrawal: (run: { task: string }) => boolean;
  /** Returns the documents of the folder that the task makes something from. */
  readonly takeRunFolder: (run: { task: string }) => unknown;
}

export interface RunApprovals extends ApprovalTakers {
  approve(run: RunPlace, job?: JobTerms): void;
  keepFolder(task: string, documents: unknown): void;
  /** Whether a note still waits for its run. That of a request which failed does so too, until it is too old. */
  isWaiting(): boolean;
  /** Whether the user has stopped the task, and no run of it has found out yet. */
  isWithdrawn(task: string): boolean;
  /**
   * Returns the task whose note was still waiting for its run, or null. `isStarting`: a run is being started, so the
   * latest note counts even if the run has taken it, or it is too old.
   */
  clear(isStarting: boolean): string | null;
}

interface Note extends RunPlace {
  at: number;
  job: JobTerms | undefined;
}

export function createRunApprovals(clock: Pick<Clock, "now">): RunApprovals {
  let note: Note | null = null;
  /** The note that was written last, also once it is taken or too old. */
  let latest: Note | null = null;
  let withdrawn: { task: string; at: number } | null = null;
  let folder: { task: string; documents: unknown; at: number } | null = null;
  const isFresh = (kept: { at: number }): boolean =>
    clock.now() - kept.at <= helperDeadline(RUN_IT_APPROVAL_MS);

  function noteFor({ task, pid, displayId }: RunPlace) {
    if (note && !isFresh(note)) note = null;
    if (!note || note.displayId === null) return null;
    const isSame =
      note.task === task.trim() && note.pid === pid && String(note.displayId) === String(displayId);
    return isSame ? note : null;
  }

  const isWithdrawn = (task: string): boolean =>
    withdrawn?.task === task.trim() && isFresh(withdrawn);

  return {
    approve(run, job) {
      note = latest = { ...run, task: run.task.trim(), job, at: clock.now() };
      if (withdrawn?.task === note.task) withdrawn = null; // another one may still be in planning
    },
    keepFolder(task, documents) {
      folder = { task: task.trim(), documents, at: clock.now() };
    },
    isWaiting: () => note !== null && isFresh(note),
    isWithdrawn,
    clear(isStarting) {
      // A slow plan, or a card about the run, can take longer than a note waits.
      const waiting = isStarting || (note && isFresh(note)) ? latest : null;
      if (waiting) withdrawn = { task: waiting.task, at: clock.now() };
      note = latest = folder = null;
      return waiting?.task ?? null;
    },
    takeWithdrawal({ task }) {
      const found = isWithdrawn(task);
      if (found) withdrawn = null;
      return found;
    },
    takeRunItApproval(run) {
      const found = noteFor(run);
      if (!found || found.job) return false;
      note = null;
      return true;
    },
    takeJobApproval(run) {
      const job = noteFor(run)?.job;
      if (!job || job.boxMs !== run.boxMs) return false;
      note = null;
      return { ok: true, permits: [...job.permits] };
    },
    takeRunFolder({ task }) {
      const kept = folder;
      folder = null;
      return kept && isFresh(kept) && kept.task === task.trim() ? kept.documents : undefined;
    },
  };
}
