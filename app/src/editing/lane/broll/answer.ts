/**
 * NAME     answer: takes the user's answer to the proposed cutaways
 * PURPOSE  Only the cutaways that were accepted, of exactly the set that was shown, go back to the job.
 */
import { isAbsolute, dirname, sep } from "node:path";
import { type BrollChoice, decisionFor } from "#main/editing/broll/index.ts";
import { BROLL_LINES } from "#main/editing/cards/index.ts";
import { transition } from "#main/editing/gates/run/lane-transition.ts";
import type { Refused, Yes } from "#main/jobs/runner/types.ts";
import { refreshActivity } from "../cards/activity.ts";
import { dropCards } from "../cards/card-queue.ts";
import { dropQuestions, tell } from "../cards/questions.ts";
import { answerOf, type Lane } from "../context.ts";
import { holdEvents } from "../run/held-events.ts";
import { onJobEvent } from "../run/job-events.ts";
import { type EditRun, MAX_USED } from "../run/run-record.ts";
import { guardOf, record, step } from "../run/run-steps.ts";
import { brollGate } from "./gate.ts";

export interface BrollAnswer {
  runId: string;
  via: Yes;
  /** Hash of the set that was shown. */
  set_hash: string | null;
  accept: BrollChoice;
  /** The spoken question was heard to its end. */
  heard?: boolean;
}

const refused = (error: string): Refused => ({ ok: false, error });

export async function brollAnswer(
  lane: Lane,
  { runId, via, set_hash, accept, heard }: BrollAnswer,
): Promise<{ ok: true; accepted: number } | Refused> {
  const run = lane.runs.get(runId);
  const { broll: set, jobId } = run ?? {};
  if (!run || !set || !jobId) return refused("not-asked");
  if (lane.starting.has(runId)) return refused("starting");
  const event = {
    type: "broll-answer",
    via,
    set_hash,
    ...(via === "voice" && { heard: heard === true }),
  };
  const verdict = transition(run.state, event, guardOf(run));
  if (!verdict.ok) {
    record(lane, run, { type: "refused", event: event.type, via, why: verdict.why });
    return refused(verdict.why);
  }

  const decision = decisionFor(set, accept);
  const accepted = decision.accept.length;
  lane.starting.add(runId);
  dropQuestions(lane, runId, "broll");
  dropCards(lane, runId, "broll");
  record(lane, run, { type: "answer", kind: "broll", choice: accepted > 0 ? "yes" : "no", via });
  const { answer, events } = await holdEvents(lane, runId, () =>
    lane.deps.jobs.brollAnswer({ jobId, ...decision, via }),
  );
  lane.starting.delete(runId);
  if (!answer?.ok) {
    for (const held of events) onJobEvent(lane, held);
    if (stateOf(run) !== "awaiting-broll") return refused("stopped");
    tell(lane, run, BROLL_LINES.changed);
    if (!(await brollGate(lane, run))) onJobEvent(lane, { type: "job-failed", jobId });
    return refused("not-taken");
  }
  if (run.studio) keepUsed(run, decision.accept);
  if (!step(lane, run, event).ok) {
    await answerOf(() => lane.deps.jobs.stop(jobId)); // stopped meanwhile: it must not run on
    return refused("stopped");
  }
  run.broll = null;
  tell(lane, run, BROLL_LINES.using(accepted));
  refreshActivity(lane);
  for (const held of events) onJobEvent(lane, held);
  return { ok: true, accepted };
}

/** The state after a wait: it may have changed meanwhile. */
const stateOf = ({ state }: EditRun): EditRun["state"] => state;

/** The Edit Studio plays and exports only files that the run names, from folders that the user chose. */
function keepUsed(run: EditRun, accept: readonly string[]): void {
  const clips = new Set(
    run.broll?.proposals.filter(({ id }) => accept.includes(id)).map(({ clip }) => clip),
  );
  const files = Object.entries(run.brollClips ?? {}).flatMap(([clip, file]) =>
    clips.has(clip) && isAbsolute(file) ? [file] : [],
  );
  const merged = (kept: readonly string[] = [], more: readonly string[]) =>
    [...new Set([...kept, ...more])].slice(0, MAX_USED);
  const folders = run.picks?.broll ?? [];
  const isPicked = (file: string) => folders.some((folder) => file.startsWith(folder + sep));
  /** Found in the recording's own event, or chosen when a spoken request was planned. */
  const others = files.filter((file) => !isPicked(file)).map((file) => dirname(file));
  run.used = { ...run.used, broll: merged(run.used?.broll, files) };
  run.picks = { ...run.picks, broll: merged(folders, others) };
}
