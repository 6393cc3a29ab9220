/**
 * NAME     approval: the answers to a film's price and to its storyboard
 * PURPOSE  A yes pays for exactly the card that was shown. What goes to the engine is the card's own hash and price.
 */
import { STORY_LINES } from "#main/editing/cards/index.ts";
import { transition } from "#main/editing/gates/run/lane-transition.ts";
import type { Refused, Yes } from "#main/jobs/runner/types.ts";
import { refreshActivity } from "../cards/activity.ts";
import { dropCards } from "../cards/card-queue.ts";
import { dropQuestions, tell } from "../cards/questions.ts";
import { answerOf, type Lane } from "../context.ts";
import { holdEvents } from "../run/held-events.ts";
import { offerAgain, onJobEvent } from "../run/job-events.ts";
import type { EditRun } from "../run/run-record.ts";
import { guardOf, record, step } from "../run/run-steps.ts";
import { bareHash } from "./gates.ts";
import { endStory, plan, start } from "./start.ts";

const refused = (error: string): Refused => ({ ok: false, error });

export interface StoryYes {
  runId: string;
  via: Yes;
  /** Hash of the plan on the card, or of the storyboard on the page. */
  plan_hash?: string | null;
  /** The spoken question was heard to its end. */
  heard?: boolean;
}

export async function storyApprove(
  lane: Lane,
  { runId, via, plan_hash, heard }: StoryYes,
): Promise<{ ok: true; runId: string; jobId: string } | Refused> {
  const run = lane.runs.get(runId);
  const gate = run?.gate;
  if (!run?.jobId || !gate) return refused("not-asked");
  if (lane.starting.has(runId)) return refused("starting");
  const { jobId } = run;
  const { credits, hash } = gate;
  const event = {
    type: "approve",
    via,
    plan_hash,
    credits,
    ...(via === "voice" && { heard: heard === true }),
  };
  const verdict = transition(run.state, event, guardOf(run));
  if (!verdict.ok) {
    record(lane, run, { type: "refused", event: "approve", via, why: verdict.why });
    return refused(verdict.why);
  }

  lane.starting.add(runId);
  dropGate(lane, run);
  record(lane, run, { type: "approval", via, credits, plan_hash: bareHash(hash) });
  const { answer, events } = await holdEvents(lane, runId, () =>
    lane.deps.jobs.start({ jobId, approve: { via, credits, plan_hash: hash } }),
  );
  lane.starting.delete(runId);
  if (!answer?.ok) {
    endStory(lane, run, "fail", "not-started", STORY_LINES.storyFailed);
    if (stateOf(run) === "failed") offerAgain(lane, run);
    return refused("not-started");
  }
  run.approval = { via, credits, plan_hash: hash, at: lane.deps.clock.now() };
  run.credits = credits;
  if (!step(lane, run, event).ok) {
    await answerOf(() => lane.deps.jobs.stop(jobId)); // stopped meanwhile: it must not run on
    return refused("stopped");
  }
  run.gate = null;
  tell(lane, run, STORY_LINES.making);
  refreshActivity(lane);
  for (const held of events) onJobEvent(lane, held);
  return { ok: true, runId, jobId };
}

/** The state after a wait: it may have changed meanwhile. */
const stateOf = ({ state }: EditRun): EditRun["state"] => state;

/** The job stays where it stopped. Nothing more of it runs. */
export function storyDecline(lane: Lane, runId: string): { ok: true } | Refused {
  const run = lane.runs.get(runId);
  if (!run?.gate) return refused("not-asked");
  const { reason } = run;
  run.reason = "declined";
  if (!step(lane, run, { type: "decline" }).ok) {
    if (reason === undefined) delete run.reason;
    else run.reason = reason;
    return refused("not-asked");
  }
  run.gate = null;
  run.quiet = true;
  // A change to the storyboard may still be worked out.
  const { jobId } = run;
  if (jobId && lane.starting.has(runId)) void answerOf(() => lane.deps.jobs.stop(jobId));
  tell(lane, run, STORY_LINES.storyCancelled);
  return { ok: true };
}

/** At the price card: no film, only its clips sorted, for nothing. */
export async function storySortOnly(lane: Lane, runId: string): Promise<{ ok: true } | Refused> {
  const run = lane.runs.get(runId);
  if (run?.state !== "awaiting-price" || !run.gate) return refused("not-asked");
  if (lane.starting.has(runId)) return refused("starting");
  if (!step(lane, run, { type: "sort-only" }).ok) return refused("not-asked");
  dropGate(lane, run);
  run.gate = null;
  run.film = false;
  run.mode = "organise";
  lane.byJob.delete(run.jobId ?? ""); // the film's job stays parked at its price
  tell(lane, run, STORY_LINES.sorting);
  if (!(await plan(lane, run, { kind: "organise" }))) return refused("no-plan");
  const isStarted = await start(lane, run, STORY_LINES.organiseFailed, "click");
  return isStarted ? { ok: true } : refused("not-started");
}

function dropGate(lane: Lane, { id, gate }: EditRun): void {
  if (!gate) return;
  dropQuestions(lane, id, gate.kind);
  dropCards(lane, id, gate.kind === "price" ? "story-price" : "storyboard");
}
