/**
 * NAME     page-calls: checks what a page asks of the job runner
 * NOTES    Returns null for a call that gives no answer of the user's. A no needs none.
 */
import { isNumber, isRecord, toText } from "#main/shared/values.ts";
import type { ConfirmAnswer } from "../runner/needs/confirm.ts";
import type { BudgetAnswer } from "../runner/planning/budget-question.ts";
import type { StartJob } from "../runner/planning/start.ts";
import type { Approval, Yes } from "../runner/types.ts";

const isYes = (via: unknown): via is Yes => via === "click" || via === "voice";

function approvalOf(given: unknown): Approval | null {
  const { via, credits, plan_hash } = isRecord(given) ? given : {};
  if (!isYes(via) || !isNumber(credits)) return null;
  return { via, credits, ...(plan_hash !== undefined && { plan_hash: toText(plan_hash) }) };
}

export function startOf(given: unknown): StartJob | null {
  const { jobId, approve } = isRecord(given) ? given : {};
  const approval = approvalOf(approve);
  return approval && { jobId: toText(jobId), approve: approval };
}

export function resumeOf(given: unknown): { jobId: string; via: Yes } | null {
  const { jobId, via } = isRecord(given) ? given : {};
  return isYes(via) ? { jobId: toText(jobId), via } : null;
}

export function budgetAnswerOf(given: unknown): BudgetAnswer {
  const { jobId, approved, ...yes } = isRecord(given) ? given : {};
  const approval = approved === true ? approvalOf(yes) : null;
  return { jobId: toText(jobId), ...(approval ? { approved: true, ...approval } : NO) };
}

export function confirmAnswerOf(given: unknown): ConfirmAnswer {
  const { jobId, askId, approved, via } = isRecord(given) ? given : {};
  const question = { jobId: toText(jobId), askId: toText(askId) };
  return approved === true && isYes(via) ? { ...question, approved, via } : { ...question, ...NO };
}

const NO = { approved: false } as const;
