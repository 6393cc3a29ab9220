/**
 * NAME     approval: the yes and the no to a plan
 * PURPOSE  A job starts only for a yes that names the plan on the card, and only once.
 */
import { cleanName, LINES, linesFor, withSubline } from "#main/editing/cards/index.ts";
import { transition } from "#main/editing/gates/run/lane-transition.ts";
import type { Refused, Yes } from "#main/jobs/runner/types.ts";
import { answerOf, type Batch, type Lane, type QueuedCard } from "../context.ts";
import { refreshActivity } from "../cards/activity.ts";
import { dropCards, repaint, showCard } from "../cards/card-queue.ts";
import { dropQuestions, tell } from "../cards/questions.ts";
import { holdEvents } from "../run/held-events.ts";
import { onJobEvent } from "../run/job-events.ts";
import { type EditRun, isRecordingGone, runName } from "../run/run-record.ts";
import { end, guardOf, persist, record, step } from "../run/run-steps.ts";

/**
 * A plan that waits for its yes is never replaced by a new request. Returns null when none waits, or only
 * a change to the job that is to be changed again.
 */
export function waitsForYes(
  lane: Lane,
  entry: string,
  language?: string | null,
  sameJob?: string,
): { ok: false; why: "plan-waiting"; line: string } | null {
  if (entry === "studio") return null; // the user's click in the window that made the plan stands
  const waiting = [...lane.runs.values()].find(
    (run) =>
      run.state === "awaiting-approval" &&
      !lane.starting.has(run.id) &&
      !(sameJob && run.parent && run.jobId === sameJob),
  );
  if (!waiting) return null;
  if (lane.cards[0]?.runId === waiting.id) repaint(lane);
  const lines = linesFor(language);
  const line = waiting.parent ? lines.changeWaits : lines.planWaits;
  if (entry === "voice") tell(lane, waiting, line);
  return { ok: false, why: "plan-waiting", line };
}

interface PlanYes {
  runId: string;
  via: Yes;
  /** Hash of the card's plan. */
  plan_hash?: string | null;
}

/** Recordings that were priced together start together. */
export async function approve(
  lane: Lane,
  yes: PlanYes,
): Promise<{ ok: true; runId: string; jobId?: string } | Refused> {
  const run = lane.runs.get(yes.runId);
  if (run && lane.asidePlans.has(run)) return { ok: false, error: "changed" };
  if (!run?.batch || run.state !== "awaiting-approval") return approveOne(lane, yes);
  const batch = lane.batches.get(run.batch);
  if (!batch || yes.plan_hash !== batch.hash) return { ok: false, error: "batch" };
  return approveBatch(lane, batch, yes.via);
}

async function approveBatch(
  lane: Lane,
  batch: Batch,
  via: Yes,
): Promise<{ ok: true; runId: string } | Refused> {
  if (batch.approved) return { ok: false, error: "already-approved" };
  const runs = batch.runIds.flatMap((id) => lane.runs.get(id) ?? []);
  const isWhole = runs.length === batch.runIds.length;
  const [first] = runs;
  if (!first || !isWhole || runs.some(({ state }) => state !== "awaiting-approval")) {
    return { ok: false, error: "batch-changed" };
  }
  batch.approved = true;
  const card = planCardOf(lane, first);
  dropQuestions(lane, first.id, "start");
  dropCards(lane, first.id, "plan");
  const areGone = await Promise.all(runs.map(isRecordingGone));
  if (areGone.every(Boolean) && runs.every(({ state }) => state === "awaiting-approval")) {
    batch.approved = false;
    return keepPlan(lane, first, card);
  }
  let started = 0;
  for (const run of runs) {
    const yes = { runId: run.id, via, plan_hash: run.plan?.hash ?? null };
    if ((await approveOne(lane, yes, { quiet: true })).ok) started += 1;
  }
  const lines = linesFor(first.lang);
  tell(lane, first, started > 0 ? lines.started : lines.notStarted);
  return started > 0 ? { ok: true, runId: first.id } : { ok: false, error: "not-started" };
}

const planCardOf = (lane: Lane, run: EditRun): QueuedCard | undefined =>
  lane.cards.find(({ runId, kind }) => runId === run.id && kind === "plan");

/** For when the recording is back. The card says why it is, since a notice would wait behind it. */
function keepPlan(lane: Lane, run: EditRun, queued: QueuedCard | undefined): Refused {
  const name = runName(run);
  const line = linesFor(run.lang).noRecording(name);
  const card = queued && withSubline(queued.card, LINES.noRecording(cleanName(name)));
  if (queued) showCard(lane, run, queued.kind, card ?? queued.card, queued.hash);
  tell(lane, run, line, false, card ? { notice: line } : {});
  return { ok: false, error: "no-recording" };
}

async function approveOne(
  lane: Lane,
  { runId, via, plan_hash }: PlanYes,
  { quiet = false }: { quiet?: boolean } = {},
): Promise<{ ok: true; runId: string; jobId: string } | Refused> {
  const run = lane.runs.get(runId);
  if (!run?.jobId) return { ok: false, error: "no-run" };
  if (lane.starting.has(runId)) return { ok: false, error: "starting" };
  const credits = run.credits ?? 0;
  const event = { type: "approve", via, plan_hash, credits };
  const verdict = transition(run.state, event, guardOf(run));
  if (!verdict.ok) {
    record(lane, run, { type: "refused", event: "approve", via, why: verdict.why });
    return { ok: false, error: verdict.why };
  }

  lane.starting.add(runId);
  const card = planCardOf(lane, run);
  dropQuestions(lane, runId, "start");
  for (const kind of ["plan", "revision"]) dropCards(lane, runId, kind);
  const { batch } = run;
  const at = lane.deps.clock.now();
  delete run.reason; // "change it", which was said before the yes
  run.approval = { via, credits, plan_hash: plan_hash ?? "", at, ...(batch && { batch }) };
  record(lane, run, { type: "approval", via, credits, plan_hash });
  const { jobId } = run;
  const isGone = await isRecordingGone(run);
  const { answer, events } = isGone
    ? { answer: null, events: [] }
    : await holdEvents(lane, runId, () =>
        lane.deps.jobs.start({ jobId, approve: { via, credits } }),
      );
  lane.starting.delete(runId);

  const lines = linesFor(run.lang);
  if (run.state !== "awaiting-approval") {
    // A stop came while the start was answering: the job must not run on.
    if (answer?.ok) await answerOf(() => lane.deps.jobs.stop(jobId));
    run.approval = null; // nothing was made for it
    void persist(lane, run);
    return { ok: false, error: "stopped" };
  }
  if (!answer?.ok) {
    run.approval = null;
    if (isGone && !quiet) return keepPlan(lane, run, card);
    end(lane, run, "fail", "not-started");
    if (isGone) tell(lane, run, lines.noRecording(runName(run)));
    else if (!quiet) tell(lane, run, lines.notStarted);
    return { ok: false, error: "not-started" };
  }
  step(lane, run, event);
  if (!quiet) tell(lane, run, lines.started);
  refreshActivity(lane);
  for (const held of events) onJobEvent(lane, held);
  return { ok: true, runId, jobId };
}

/** `change`: the user wants another plan, not none. */
export function decline(
  lane: Lane,
  runId: string,
  { change = false }: { change?: boolean } = {},
): { ok: true } | Refused {
  const run = lane.runs.get(runId);
  if (run?.state !== "awaiting-approval" || lane.starting.has(runId)) {
    return { ok: false, error: "not-asked" };
  }
  run.reason = change ? "change" : "declined";
  step(lane, run, { type: "decline" });
  const lines = linesFor(run.lang);
  tell(lane, run, change ? lines.change : lines.declined);
  return { ok: true };
}
