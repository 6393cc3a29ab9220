/**
 * NAME     plan-hash: binds a yes to exactly the plan that the user saw
 */
import { isNumber, sha256 } from "#main/shared/values.ts";

export interface HashedPlan {
  runId: string;
  jobId?: string | null;
  stages?: readonly unknown[];
  credits?: number | null;
  editor?: string | null;
  project?: string | null;
  library?: string | null;
  event?: string | null;
  importStep?: string | null;
  exportStep?: string | null;
  /** The run that a change starts from. */
  parent?: string | null;
  blocked?: readonly string[];
  cardText?: string;
  specHash?: string | null;
  specV?: number;
}

const SPEC_HASH = /^[0-9a-f]{64}$/;

export function planHash(plan: HashedPlan): string {
  const hasSpec = SPEC_HASH.test(plan.specHash ?? "");
  // The order of the keys is part of the hash.
  return sha256(
    JSON.stringify({
      v: hasSpec ? 2 : 1,
      run: plan.runId || null,
      job: plan.jobId || null,
      stages: plan.stages ?? [],
      credits: isNumber(plan.credits) ? plan.credits : null,
      editor: plan.editor || null,
      project: plan.project || null,
      library: plan.library || null,
      event: plan.event || null,
      import: plan.importStep || "none",
      export: plan.exportStep || "none",
      parent: plan.parent || null,
      blocked: plan.blocked ?? [],
      card: sha256(plan.cardText ?? ""),
      ...(hasSpec && {
        spec: plan.specHash,
        specV: Number.isInteger(plan.specV) ? plan.specV : null,
      }),
    }),
  );
}
