/**
 * NAME     gate: asks which of the proposed cutaways an edit may use
 * PURPOSE  The job waits for the user's answer to exactly the set on the card.
 * SCOPE    brollGate, for the job's stop at its proposals, and again when an answer came for another set
 */
import { brollCard, type BrollSet } from "#main/editing/broll/index.ts";
import { BROLL_LINES } from "#main/editing/cards/index.ts";
import type { BrollGate } from "#main/jobs/runner/types.ts";
import { MAX_PROPOSALS } from "#main/shared/video-wire.ts";
import { showCard } from "../cards/card-queue.ts";
import { ask } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import { type EditRun, runName } from "../run/run-record.ts";
import { record, step } from "../run/run-steps.ts";
import { bareHash } from "../story/gates.ts";
import { jobOf } from "../story/job-view.ts";

/** Returns false when the job waits for an answer that can't be asked for. */
export async function brollGate(lane: Lane, run: EditRun): Promise<boolean> {
  const job = await jobOf(lane, run);
  /** A job that can't be read just now still waits for the set that was shown. */
  const set = job ? setOf(job.broll) : (run.broll ?? null);
  if (run.state !== "running" && run.state !== "awaiting-broll") return true;
  if (!set) return false;
  run.broll = set;
  if (!step(lane, run, { type: "broll-shown" }).ok) return true;
  const { set_hash: hash, proposals } = set;
  const count = proposals.length;
  record(lane, run, { type: "plan", plan_hash: bareHash(hash), credits: 0, stages: count });
  showCard(lane, run, "broll", brollCard(set), hash);
  lane.deps.send({ type: "broll", runId: run.id, hash });
  const name = runName(run);
  ask(lane, run, "broll", BROLL_LINES.ask(name, count), BROLL_LINES.notice(name, count), {
    later: true,
    hash,
  });
  return true;
}

function setOf(gate: BrollGate | undefined): BrollSet | null {
  if (!gate?.proposals.length) return null;
  const { set_hash, proposals, coverage } = gate;
  return { set_hash, proposals: proposals.slice(0, MAX_PROPOSALS), coverage };
}
