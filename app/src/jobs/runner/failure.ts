/**
 * NAME     failure: what a job's failure tells, without its words
 */
import { errorMessage } from "#main/shared/errors.ts";
import { isRecord, toText } from "#main/shared/values.ts";

const FAIL_CODE = /^[a-z][a-z0-9_]{1,63}$/;

export interface FailureFacts {
  code?: string;
  during?: "speech";
}

export function failureOf(error: unknown): FailureFacts {
  const { code, cap, during } = isRecord(error) ? error : {};
  const isAllowance = code === "agent_messages_exhausted" && cap === "cost";
  return {
    ...(typeof code === "string" &&
      FAIL_CODE.test(code) && { code: isAllowance ? "agent_allowance_exhausted" : code }),
    ...(during === "speech" && { during }),
  };
}

/** Marks that the job failed while its recording was heard. */
export function duringSpeech(error: unknown): Error {
  const failure = error instanceof Error ? error : new Error(errorMessage(error));
  return Object.assign(failure, { during: "speech" });
}

/** The gateway's own sentences may be shown. */
export function problemsOf(error: unknown): string[] {
  const problems = isRecord(error) ? error["problems"] : null;
  const isTold = Array.isArray(problems) && problems.length > 0;
  return isTold ? problems.map(toText) : [errorMessage(error)];
}
