/**
 * NAME     start: starts a planned job on the user's yes
 * PURPOSE  Nothing is spent below the price that was shown, or for another card than the one shown.
 */
import { PLAN_HASH } from "#main/shared/video-wire.ts";
import { type Runner, savePending } from "../context.ts";
import { keepDelivered } from "../changes/delivered-form.ts";
import { launch } from "../steps/launch.ts";
import { type Approval, type Backend, type JobRecord, refused, type Refused } from "../types.ts";

export type Started = { ok: true; jobId: string } | Refused;

export interface StartJob {
  jobId: string;
  approve: Approval;
}

export async function onStart(runner: Runner, { jobId, approve }: StartJob): Promise<Started> {
  const record = runner.plans.get(jobId);
  if (!record) return refused("no plan with that id");
  const approval = { ...approve, credits: Math.floor(approve.credits) };
  if (approval.credits < record.budget) return refused("approve at least the credits shown");
  if (approval.plan_hash !== undefined && !PLAN_HASH.test(approval.plan_hash)) {
    return refused("the plan's hash is not one the engine gave");
  }
  const backend = backendFor(runner, record);
  if ("error" in backend) return backend;
  if (record.gate && approval.plan_hash !== record.gate.plan_hash) {
    return refused("that is not the card shown; show it again");
  }

  runner.plans.delete(record.id); // before anything is awaited, so that no second start finds it
  const before = { ...record };
  if (record.revision) {
    keepDelivered(record);
    record.approved = { ...approval, plan_hash: record.revision.plan_hash };
    record.revision = null;
  } else {
    record.approved = approval;
    const { credits, plan_hash } = approval;
    record.planApproved = { credits, ...(plan_hash !== undefined && { plan_hash }) };
  }
  delete record.isApprovalTaken;
  record.gate = null;
  record.status = "running";
  delete record.reason;
  try {
    await savePending(runner, { record });
  } catch (error) {
    runner.plans.set(record.id, before);
    throw error;
  }
  void launch(runner, record, backend);
  return { ok: true, jobId: record.id };
}

/** A job goes on only where it was planned. */
export function backendFor(runner: Runner, { engine }: JobRecord): Backend | Refused {
  const backend = runner.backendNow();
  if ("reason" in backend) return refused(backend.reason);
  return backend.kind === engine
    ? backend
    : refused("This edit was planned on another video engine. Plan it again.");
}
