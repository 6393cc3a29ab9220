/**
 * NAME     resume-and-stop: carries a job on, stops it, and takes the answer to its cutaways
 * SCOPE    onResume, onStop, onBrollAnswer, and reconciled for the jobs that a quit left running
 */
import { MAX_PROPOSALS } from "#main/shared/video-wire.ts";
import { type Runner, savePending } from "../context.ts";
import { backendFor, type Started } from "../planning/start.ts";
import { launch, REPLAN } from "../steps/launch.ts";
import { type JobRecord, refused, type Refused, type Yes } from "../types.ts";
import { findJob } from "./revise.ts";

export async function onResume(
  runner: Runner,
  { jobId, via }: { jobId: string; via: Yes },
): Promise<Started> {
  const record = await findJob(runner, jobId);
  if ("error" in record) return record;
  // A plan has no yes to its price yet.
  if (record.status === "planned") return refused("no job with that id");
  if (record.status === "done") return refused("that job is finished");
  if (record.replan) return refused(REPLAN);
  return carryOn(runner, record, via);
}

export interface BrollAnswer {
  jobId: string;
  /** Hash of the set that was shown. */
  set_hash: string;
  /** The proposals to use, by their ids. */
  accept: readonly string[];
  via: Yes;
}

export async function onBrollAnswer(
  runner: Runner,
  { jobId, set_hash, accept, via }: BrollAnswer,
): Promise<{ ok: true; jobId: string; accepted: number } | Refused> {
  const record = await findJob(runner, jobId);
  if ("error" in record && record.error === "already running") return record;
  if ("error" in record || !record.brollGate) return refused("no B-roll card is waiting");
  const { set_hash: shown, proposals } = record.brollGate;
  if (set_hash !== shown) return refused("those are not the cutaways shown; show them again");
  const ids = new Set(proposals.map(({ id }) => id));
  if (accept.length > MAX_PROPOSALS || !accept.every((id) => ids.has(id))) {
    return refused("accept only cutaways the card shows");
  }
  const accepted = [...new Set(accept)];
  const brollChoice: JobRecord["brollChoice"] = { set_hash: shown, accept: accepted, via };
  const started = await carryOn(runner, { ...record, brollChoice, brollGate: null }, via);
  return started.ok ? { ok: true, jobId: record.id, accepted: accepted.length } : started;
}

/** A job that can't be saved stays as it was. */
async function carryOn(runner: Runner, found: JobRecord, via: Yes): Promise<Started> {
  const backend = backendFor(runner, found);
  if ("error" in backend) return backend;
  const { reason: _reason, ...kept } = found;
  const approved = { ...found.approved, via, credits: found.approved?.credits ?? found.budget };
  const record: JobRecord = { ...kept, approved, status: "running" };
  const isPlan = runner.plans.delete(record.id);
  try {
    await savePending(runner, { record });
  } catch (error) {
    if (isPlan) runner.plans.set(found.id, found);
    throw error;
  }
  if (runner.active.has(record.id)) return refused("already running");
  void launch(runner, record, backend);
  return { ok: true, jobId: record.id };
}

/** A job that waits for its cutaways stays waiting. */
export function onStop({ active }: Runner, jobId: string): { ok: true } {
  active.get(jobId)?.abort.abort();
  return { ok: true };
}

/** A change that was being read when the app quit leaves its edit delivered. */
export async function reconciled({ store, active, launched }: Runner): Promise<void> {
  const ids = await store.list().catch((): string[] => []);
  for (const id of ids) {
    if (active.has(id) || launched.has(id)) continue;
    const record = await store.load(id).catch(() => null);
    if (record?.status !== "running") continue;
    record.status = record.isReadingChange ? "done" : "stopped";
    if (!record.isReadingChange) record.reason = "quit";
    delete record.isReadingChange;
    await store.save(id, record).catch(() => {}); // the next start tries again
  }
}
