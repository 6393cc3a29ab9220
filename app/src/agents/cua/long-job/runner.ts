/**
 * NAME     runner: carries a long job from segment to segment
 * PURPOSE  A job ends at its time, its credits or the user's word, and never carries on by itself after a question.
 * SCOPE    runJob. It runs within one session, so that a Stop reaches every segment and every wait.
 */
import { sameApp } from "#main/agents/gates/open-target/index.ts";
import { sleep } from "#main/shared/async.ts";
import { attempt } from "#main/shared/errors.ts";
import { raceAbort } from "../computer-loop/race-abort.ts";
import type { ComputerRunResult, RunTarget } from "../computer-loop/types.ts";
import type { CardText } from "../screen-control/computer-cards.ts";
import { findTarget, type JobEnding, type TargetSearch } from "./find-target.ts";
import { needsYouCardText, pausedCardText, stuckCardText } from "./job-cards.ts";
import type { AppEntry, JobJSON } from "./record.ts";
import { JOB_RUN_LIMITS } from "./run-limits.ts";
import { segmentVerdict } from "./segment-verdict.ts";

export type JobAsk = "app" | "needs-you" | "pause" | "stuck";

export interface JobRunOptions extends Pick<
  TargetSearch,
  "job" | "signal" | "clock" | "readTarget" | "activate" | "resolveApp"
> {
  target: RunTarget;
  /** `index`: from 1. */
  runSegment: (segment: { index: number; target: RunTarget }) => Promise<ComputerRunResult>;
  /** Shows a card. Resolves true to carry on. */
  ask: (kind: JobAsk, card: CardText | string) => Promise<boolean>;
  onSave: (job: JobJSON) => void;
  onProgress: (line: string) => void;
  /** Takes the job's card off the screen. */
  dismiss: () => void;
  /** The app is quitting. The job may then be offered again after the next start. */
  isQuitting: () => boolean;
}

export interface JobResult extends ComputerRunResult {
  segments: number;
  items: { done: number; total: number | null };
}

const STOPPED: JobEnding = { outcome: "aborted", reason: "stopped" };

export async function runJob(options: JobRunOptions): Promise<JobResult> {
  const { job, signal, clock, runSegment } = options;
  const totals = { actions: 0, images: 0, turns: 0, modelCalls: 0 };
  const asked = new Map<JobAsk, number>();
  const save = (): void => attempt(() => options.onSave(job.toJSON()));
  let { target } = options;
  let segments = 0;
  let failures = 0;
  let idle = 0;
  /** How many items were done when the model last said that it can do no more. */
  let doneAtEnd: number | null = null;

  async function ask(kind: JobAsk, card: CardText | string): Promise<boolean> {
    const count = (asked.get(kind) ?? 0) + 1;
    asked.set(kind, count);
    const isRepeated = (kind === "stuck" || kind === "app") && count > JOB_RUN_LIMITS.asksPerJob;
    if (!card || signal.aborted || isRepeated) return false;
    const answer = await raceAbort(options.ask(kind, card), signal, false);
    if (signal.aborted) attempt(options.dismiss);
    return answer === true && !signal.aborted;
  }

  const search: TargetSearch = {
    ...options,
    ask,
    save,
    seen: new Set([target.bundle.toLowerCase()]),
  };

  /** Returns how the job ends, or null if it goes on. */
  async function goOnIn(wanted: string | null): Promise<JobEnding | null> {
    const found = await findTarget(wanted?.toLowerCase() ?? null, search);
    if ("end" in found) return found.end;
    target = found;
    return null;
  }

  /** The model knows the job's apps by their names. */
  function idOf(app: string): string {
    const named = ({ name, bundle }: AppEntry) =>
      name.toLowerCase() === app.toLowerCase() || sameApp(bundle, app);
    return job.apps.find(named)?.bundle ?? app;
  }

  async function askOr(kind: JobAsk, text: string, end: JobEnding): Promise<JobEnding | null> {
    return (await ask(kind, text)) ? null : signal.aborted ? STOPPED : end;
  }

  /** The user may be in another app by now, and has just said that the job may have its own back. */
  async function askAndReturn(...asking: Parameters<typeof askOr>): Promise<JobEnding | null> {
    const end = await askOr(...asking);
    if (!end) await options.activate(target.bundle).catch(() => false);
    return end;
  }

  /** Returns how the job ends, or null if the next segment may begin. */
  async function afterSegment(result: ComputerRunResult): Promise<JobEnding | null> {
    if (signal.aborted) return STOPPED;
    const verdict = segmentVerdict(result);
    if (verdict !== "retry") failures = 0;
    switch (verdict) {
      case "done":
      case "stop":
      case "final":
        return result;
      case "pause":
        return askAndReturn("pause", pausedCardText(target.app), result);
      case "needs-you":
        return askAndReturn("needs-you", needsYouCardText(result.summary ?? ""), result);
      case "stuck":
        return askOr("stuck", stuckCardText(target.app), result);
      case "switch":
        return goOnIn(result.switchTo ? idOf(result.switchTo) : null);
      case "retarget":
        return goOnIn(target.bundle);
      case "next":
        return null;
      case "retry":
        if (++failures >= JOB_RUN_LIMITS.segmentFailures) return result;
        return sleep(clock, JOB_RUN_LIMITS.backoffMs, signal).then(
          () => null,
          () => STOPPED,
        );
    }
  }

  /** Returns how the job ends once the model has looked twice for the items that are left. */
  function leftItems(result: ComputerRunResult): JobEnding | null {
    const isLeft = result.outcome === "succeeded" && result.reason === "items-open";
    const done = isLeft ? job.record.items.done.length : null;
    const isOver = done !== null && done === doneAtEnd;
    doneAtEnd = done;
    return isOver ? result : null;
  }

  async function drive(): Promise<JobEnding> {
    while (segments < JOB_RUN_LIMITS.maxSegments) {
      if (signal.aborted) return STOPPED;
      const limit = job.limitReached(clock.now());
      if (limit) return { outcome: "failed", reason: limit };
      segments++;
      job.countSegment();
      save(); // from here on, a crash can cut the job off
      const itemsDone = job.record.items.done.length;
      const result = await runSegment({ index: segments, target });
      for (const count of ["actions", "images", "turns", "modelCalls"] as const)
        totals[count] += result[count];
      if (result.target) moveTo(result.target);

      const end = (await afterSegment(result)) ?? leftItems(result);
      if (end) return end;
      const isMoving = job.record.items.done.length > itemsDone || result.actions > 0;
      idle = isMoving ? 0 : idle + 1;
      if (idle >= JOB_RUN_LIMITS.idleSegments) {
        idle = 0;
        const stuck: JobEnding = { outcome: "failed", reason: "stuck" };
        const isOver = await askOr("stuck", stuckCardText(target.app), stuck);
        if (isOver) return isOver;
      }
    }
    return { outcome: "failed", reason: "run-limit" };
  }

  /** The segment's own open was allowed by the task's words, or by the user. */
  function moveTo(opened: RunTarget): void {
    target = opened;
    search.seen.add(opened.bundle.toLowerCase());
    if (job.inScope(opened.bundle)) return;
    job.addApp({ bundle: opened.bundle, name: opened.app });
    save();
  }

  const stopHeartbeat = clock.every(JOB_RUN_LIMITS.heartbeatMs, () => {
    save();
    const line = job.summary();
    if (line) attempt(() => options.onProgress(line));
  });
  const { outcome, reason, summary, refusal } = await drive().finally(stopHeartbeat);
  if (!options.isQuitting()) job.end(reason ?? outcome);
  save();
  const told = summary || job.summary();
  return {
    ok: outcome === "succeeded",
    outcome,
    ...(reason && { reason }),
    ...(told && { summary: told }),
    ...(refusal && { refusal }),
    ...totals,
    segments,
    items: { done: job.record.items.done.length, total: job.record.items.total },
  };
}
