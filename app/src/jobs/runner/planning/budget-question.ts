/**
 * NAME     budget-question: asks the user before a job spends more than was approved
 * PURPOSE  A yes counts only for at least the sum that was shown. No answer is a no.
 */
import { isNumber } from "#main/shared/values.ts";
import type { Launch, Runner } from "../context.ts";
import { type Approval, refused, type Refused, type Yes } from "../types.ts";

const WAIT_MS = 10 * 60 * 1000;

/** `total` is the whole job's, `more` is on top of what it has spent. */
export async function askBudget(
  { clock, emit, questions }: Runner,
  { record, signal }: Launch,
  { total, more }: { total?: number | undefined; more?: number },
): Promise<Approval | null> {
  const spent = record.summary.spent ?? 0;
  const needed =
    more !== undefined
      ? Math.max(1, Math.ceil(more))
      : isNumber(total)
        ? Math.max(0, total - spent)
        : undefined;
  const budget = record.summary.budget ?? record.approved?.credits ?? record.budget;
  return new Promise((resolve) => {
    const cancelTimer = clock.after(WAIT_MS, () => answer(null));
    const onStop = () => answer(null);
    signal.addEventListener("abort", onStop, { once: true });
    questions.set(record.id, { least: needed ? Math.floor(spent + needed) : null, answer });
    // A listener may answer, or stop the job, at once.
    emit({
      type: "budget-question",
      jobId: record.id,
      spent,
      budget,
      ...(needed !== undefined && { needed }),
    });
    if (signal.aborted) answer(null);

    function answer(yes: Approval | null): void {
      cancelTimer();
      signal.removeEventListener("abort", onStop);
      questions.delete(record.id);
      resolve(yes);
    }
  });
}

export type BudgetAnswer =
  | { jobId: string; approved: false }
  | { jobId: string; approved: true; via: Yes; credits: number };

export function onBudgetAnswer(
  { questions }: Runner,
  answer: BudgetAnswer,
): { ok: true } | Refused {
  const question = questions.get(answer.jobId);
  if (!question) return refused("no question waiting");
  if (!answer.approved) {
    question.answer(null);
    return { ok: true };
  }
  const { via } = answer;
  const sum = Math.floor(answer.credits);
  if (question.least !== null && sum < question.least)
    return refused("approve at least the credits shown");
  question.answer({ via, credits: sum });
  return { ok: true };
}
