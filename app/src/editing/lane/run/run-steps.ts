/**
 * NAME     run-steps: the only way in which an edit changes its state
 */
import { randomBytes } from "node:crypto";
import { rmdirSync } from "node:fs";
import {
  isLive,
  type RunGuard,
  type Transition,
  transition,
} from "#main/editing/gates/run/lane-transition.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import { refreshActivity } from "../cards/activity.ts";
import { dropCards } from "../cards/card-queue.ts";
import { dropQuestions, tell } from "../cards/questions.ts";
import { isGone, type Lane } from "../context.ts";
import type { Entry } from "../deps.ts";
import { type EditRun, isKept } from "./run-record.ts";

const log = createLog("editing");

export type StepEvent = { type: string; via?: string } & UnknownRecord;

/** Remembers a new run. It is saved with its first step. */
export function newRun(lane: Lane, entry: Entry, language?: string | null): EditRun {
  const now = lane.deps.clock.now();
  const count = (lane.requests += 1);
  const run: EditRun = {
    v: 1,
    id: `edit-${now.toString(36)}-${count.toString(36)}${randomBytes(2).toString("hex")}`,
    entry,
    ...(language && { lang: language }),
    state: "idle",
    createdAt: now,
    updatedAt: now,
    approval: null,
    jobDone: false,
  };
  lane.runs.set(run.id, run);
  lane.homes.set(run, lane.deps.store.here());
  return run;
}

export function guardOf(run: EditRun): RunGuard {
  return {
    plan: { hash: run.plan?.hash ?? null, credits: run.credits ?? null },
    gate: run.gate ?? null,
    brollHash: run.broll?.set_hash ?? null,
    isKept: isKept(run),
  };
}

export function step(lane: Lane, run: EditRun, event: StepEvent): Transition {
  const verdict = transition(run.state, event, guardOf(run));
  if (!verdict.ok) {
    record(lane, run, { type: "refused", event: event.type, why: verdict.why });
    return verdict;
  }
  const from = run.state;
  run.state = verdict.to;
  if (run.state === "interrupted") run.from = from;
  run.updatedAt = lane.deps.clock.now();
  const hasEnded = ["stopped", "failed", "blocked", "interrupted"].includes(run.state);
  record(lane, run, {
    type: "transition",
    from,
    to: run.state,
    event: event.type,
    via: event.via,
    ...(event.type === "request" && { entry: run.entry }),
    ...(hasEnded && { reason: run.reason }),
    ...(run.state === "failed" && { why: event["why"] }),
  });
  if (!isGone(lane, run)) {
    lane.deps.send({ type: "state", runId: run.id, from, state: run.state });
    if (!isLive(run.state) || run.state === "interrupted") {
      dropQuestions(lane, run.id);
      dropCards(lane, run.id);
    }
    refreshActivity(lane);
  }
  if (!isLive(run.state)) lane.piles.delete(run.id);
  if (from === "awaiting-approval" && run.state !== "running") {
    endBatch(lane, run);
    if (run.reason !== "change") removeEmptyFolder(lane, run);
  }
  void persist(lane, run);
  return verdict;
}

/** Planning made it, and nothing will be written into it. */
function removeEmptyFolder(lane: Lane, { outDir, parent }: EditRun): void {
  const isUsed = [...lane.runs.values()].some((run) => run.outDir === outDir && isLive(run.state));
  if (outDir && !parent && !isUsed) attempt(() => rmdirSync(outDir)); // throws if it holds a file
}

/** The card that priced them all is gone. */
function endBatch(lane: Lane, { id, batch: batchId = "", reason }: EditRun): void {
  const batch = lane.batches.get(batchId);
  if (!batch || batch.approved) return;
  lane.batches.delete(batchId);
  for (const runId of batch.runIds) {
    const other = lane.runs.get(runId);
    if (runId === id || other?.state !== "awaiting-approval") continue;
    other.reason = reason ?? "declined";
    step(lane, other, { type: "decline" });
  }
}

export function record(lane: Lane, run: EditRun, entry: UnknownRecord): void {
  const { jobId, revision, parent } = run;
  lane.deps.audit.write(run.id, {
    ...entry,
    ...(jobId && { jobId }),
    ...(revision && { r: revision }),
    ...(parent && { parent }),
  });
}

/** Saves of one run follow each other, so that the last one stands. */
export function persist(lane: Lane, run: EditRun): Promise<void> {
  const home = lane.homes.get(run);
  if (!home) return Promise.resolve();
  const copy = structuredClone(run);
  const before = lane.saving.get(run.id) ?? Promise.resolve();
  const saved = before
    .then(() => home.save(run.id, copy))
    .catch((error: unknown) => log.warn("an edit was not saved:", error));
  lane.saving.set(run.id, saved);
  void saved.then(() => {
    if (lane.saving.get(run.id) === saved) lane.saving.delete(run.id);
  });
  return saved;
}

/** Ends a run from the lane's own side, and returns what was told. A run that has ended meanwhile stays as it is. */
export function end(
  lane: Lane,
  run: EditRun,
  kind: "stop" | "block" | "fail",
  reason: string,
  line?: string,
): string {
  const event = { type: kind };
  if (transition(run.state, event, guardOf(run)).ok) run.reason = reason;
  if (!step(lane, run, event).ok) return "";
  if (line && run.entry === "voice") attempt(() => tell(lane, run, line));
  return line ?? "";
}
