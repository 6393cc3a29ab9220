/**
 * NAME     job-events: what the lane does as an edit's job goes on
 */
import {
  budgetCard,
  carryOnCard,
  failWords,
  linesFor,
  amountText,
} from "#main/editing/cards/index.ts";
import { failReason, type FailReason } from "#main/editing/gates/run/fail-reason.ts";
import { isLive, transition } from "#main/editing/gates/run/lane-transition.ts";
import type { JobEnd, JobEvent } from "#main/jobs/runner/types.ts";
import { deliver } from "../delivery/deliver.ts";
import { deliverStory } from "../story/deliver.ts";
import { storyGate } from "../story/gates.ts";
import { brollGate } from "../broll/gate.ts";
import { isStarted, refreshActivity } from "../cards/activity.ts";
import { showCard } from "../cards/card-queue.ts";
import { ask, tell } from "../cards/questions.ts";
import { answerOf, type Lane } from "../context.ts";
import { onQuestion, settle } from "./confirm.ts";
import { canCarryOn, type EditRun, runName } from "./run-record.ts";
import { guardOf, record, step } from "./run-steps.ts";

const OUT_OF_CREDITS: readonly string[] = ["credits_exhausted", "agent_messages_exhausted"];
/**
 * At most 48 characters, the first a lower-case letter: "network_error" passes, "Network error"
 * does not.
 */
const FAIL_CODE = /^[a-z][a-z\d_]{0,47}$/;

/** Every event of any job. */
export function onJobEvent(lane: Lane, event: JobEvent): void {
  // An event whose job belongs to no known run is dropped.
  const run = lane.runs.get(lane.byJob.get(event.jobId) ?? "");
  if (!run) return;
  const held = lane.held.get(run.id);
  if (held) {
    // While holdEvents waits for the start to be answered, events only pile up here, unhandled.
    // resume hands them back to onJobEvent in their order after its own step, when the list is
    // gone from lane.held.
    held.push(event);
    return;
  }
  // Must come before settle, which would take back a question at once. Any other event shows that
  // the job has gone on, so an open question is withdrawn.
  if (event.type === "stage-asking") return onQuestion(lane, run, event);
  settle(lane, run);
  switch (event.type) {
    case "budget-question":
      return onBudget(lane, run, event);
    case "job-gate":
      return onGate(lane, run, event);
    case "job-done":
    case "job-failed":
    case "job-stopped":
      return onEnd(lane, run, event);
    case "job-start":
    case "stage-start":
    case "stage-done":
    case "stage-skipped":
    case "stage-failed":
      if (isStarted(run)) progressOf(lane, run, event);
  }
}

const HANDLERS = { "job-done": onDone, "job-failed": onFailed, "job-stopped": onStopped } as const;

/**
 * A run that is being stopped ends as stopped whichever end arrives, so a job-done that crosses
 * with the stop delivers nothing.
 */
function onEnd(lane: Lane, run: EditRun, event: JobEnd): void {
  if (run.state === "stopping") step(lane, run, { type: "stopped" });
  else HANDLERS[event.type](lane, run, event);
}

const STAGE_ID = /^[a-z\d][a-z\d-]{0,63}$/i;
const ROLES: readonly string[] = [
  "director",
  "analyst",
  "editor",
  "stylist",
  "operator",
  "reviewer",
  "finisher",
];

type Progress = Extract<
  JobEvent,
  { type: "job-start" | "stage-start" | "stage-done" | "stage-skipped" | "stage-failed" }
>;

/** The next step saves it. */
export function progressOf(lane: Lane, run: EditRun, event: Progress): void {
  // Values build up over events: one that lacks a total, a done count or an eta leaves the earlier
  // value standing. A stage's end clears run.stage only if it is the stage shown, so a late end of
  // an earlier one doesn't hide its successor.
  const progress = (run.progress ??= {});
  if (event.type === "job-start") {
    run.stage = null;
    if (event.total !== undefined) progress.total = event.total;
  } else if (event.type === "stage-start" && STAGE_ID.test(event.stageId)) {
    const role = event.role?.toLowerCase() ?? "";
    // "Editor" is kept as "editor". A role outside the list becomes null, and the stage is still
    // shown.
    run.stage = { id: event.stageId, role: ROLES.includes(role) ? role : null };
  } else if (event.stageId === run.stage?.id) run.stage = null;

  // Without a total from the job, the number of the run's own stages serves, or 0 if it has none.
  progress.total ??= run.stages?.length ?? 0;
  if (event.done !== undefined) progress.done = event.done;
  if ("eta" in event && event.eta) progress.eta_s = event.eta.p50_s;
  lane.deps.send({
    type: "progress",
    runId: run.id,
    done: progress.done ?? null,
    total: progress.total,
    eta_s: progress.eta_s ?? null,
  });
  refreshActivity(lane);
}

/** A storyboard that is being changed is shown once the change has been answered. */
function onGate(
  lane: Lane,
  run: EditRun,
  { gate, jobId }: Extract<JobEvent, { type: "job-gate" }>,
): void {
  // A story run passes its gates on, except while it is starting. An edit without a mode reacts to
  // "broll" alone, and a gate that could not be asked there is handled as a failed job.
  if (run.mode === "story") {
    if (!lane.starting.has(run.id)) void storyGate(lane, run, gate);
  } else if (!run.mode && gate === "broll") {
    // Carrying the edit on asks the engine for its cutaways again.
    void brollGate(lane, run).then(
      (isAsked) => isAsked || onFailed(lane, run, { type: "job-failed", jobId }),
    );
  }
}

/** What is being read: a change to a delivered edit, or to a storyboard. */
const READS_CHANGE: ReadonlySet<string> = new Set(["revising", "awaiting-storyboard"]);

/**
 * Asks the user for more when the job has reached its limit. budgetAnswer later takes
 * run.budgetAsk.total as the amount to approve, so the figures must be stored before the question
 * can be answered.
 */
function onBudget(
  lane: Lane,
  run: EditRun,
  { jobId, spent, needed = 0 }: Extract<JobEvent, { type: "budget-question" }>,
): void {
  if (READS_CHANGE.has(run.state) || !isLive(run.state)) {
    // No card priced it, and there is no card to ask on.
    record(lane, run, { type: "fact", fact: "revise-budget", met: false });
    // The job gets its no without the user being asked, and the run's state is left to the events
    // that follow.
    void answerOf(() => lane.deps.jobs.budgetAnswer({ jobId, approved: false }));
    return;
  }
  // With 10.4 spent and 5 needed, total is 16 and more is 6: rounding the total up and the spent
  // part down never shows too little. With nothing needed both are null, meaning that the amount
  // is unknown.
  const total = needed > 0 ? Math.ceil(spent + needed) : null;
  const more = total === null ? null : Math.max(1, total - Math.floor(spent));
  run.budgetAsk = { total, more };
  if (!step(lane, run, { type: "budget-ask" }).ok) return;
  const name = runName(run);
  const lines = linesFor(run.lang);
  const notice = lines.budgetNotice(name);
  showCard(lane, run, "budget", budgetCard({ name, more }));
  // An unknown amount is only told, not asked about, because budgetAnswer refuses a yes to it with
  // "no-credits".
  if (more === null) tell(lane, run, notice, true);
  else ask(lane, run, "budget", lines.budgetAsk(name, amountText(more)), notice, { later: true });
}

function onDone(lane: Lane, run: EditRun, { spent }: JobEnd): void {
  // Set even if the step below is refused. resume reads it to deliver the finished job instead of
  // running it again.
  run.jobDone = true;
  // A spent value that is missing or not whole leaves calls out of the record.
  record(lane, run, {
    type: "calls",
    ...(Number.isInteger(spent) && { calls: spent }),
    transport: run.engine === "dev" ? "cli" : "gateway",
  });
  if (!step(lane, run, { type: "job-done" }).ok) return;
  void (run.mode ? deliverStory : deliver)(lane, run);
}

/**
 * The reason, code and words are filled in before the step, since the step saves the run. The
 * words are worked out from the code as it came, while only a code that fits FAIL_CODE is stored.
 */
function onFailed(lane: Lane, run: EditRun, { code, during, replan }: JobEnd): void {
  const { engine } = run;
  run.reason = "failed";
  run.failCode = code !== undefined && FAIL_CODE.test(code) ? code : null;
  const reason = failReason({ code, during, engine });
  run.failWhy = failWords(reason, run.lang) || null;
  if (replan) run.isLost = true;
  // If the step is refused, nothing is said and no card is offered.
  if (!step(lane, run, { type: "fail", why: run.failCode }).ok) return;
  tellEnd(lane, run, linesFor(run.lang).failed(runName(run), run.failWhy ?? ""), reason);
}

/** Said aloud, or shown on the card. A notice would wait behind the card, and come up once the edit goes on. */
function tellEnd(lane: Lane, run: EditRun, line: string, reason: FailReason | null): void {
  offerAgain(lane, run, reason);
  tell(lane, run, line, true, canCarryOn(run) ? { notice: line } : {});
}

/** What was paid for is kept. The line that told of the end asked nothing. */
export function offerAgain(lane: Lane, run: EditRun, reason: FailReason | null = null): void {
  if (!canCarryOn(run)) return;
  showCard(lane, run, "carry-on", carryOnCard({ name: runName(run), why: failWords(reason) }));
}

function onStopped(lane: Lane, run: EditRun, { reason = "" }: JobEnd): void {
  const lines = linesFor(run.lang);
  const name = runName(run);
  // Three kinds of reason have words of their own. For any other, line stays null and the stop
  // counts as somebody's choice.
  const line = OUT_OF_CREDITS.includes(reason)
    ? lines.outOfCredits(name)
    : reason === "budget"
      ? lines.stoppedBudget(name)
      : reason === "agent_allowance_exhausted"
        ? lines.outOfAllowance(name)
        : null;
  const event = { type: "stopped" };
  // Tries the transition without making it, so that the reason is written before the step saves
  // the run, and only if the stop will count. A quiet run keeps the reason it has, such as
  // "budget" after a no.
  if (!run.quiet && transition(run.state, event, guardOf(run)).ok) {
    run.reason = line ? reason : "other";
  }
  // A quiet run still takes the step and only the words are left out.
  if (!step(lane, run, event).ok || run.quiet) return;
  if (line) return tellEnd(lane, run, line, failReason({ code: reason }));
  // isUnfinished passes over a quiet run that isn't interrupted, so this stop is not offered at
  // the next launch. resume clears the mark.
  run.quiet = true; // somebody stopped it
  tell(lane, run, lines.stopped, true);
}
