/**
 * NAME     ask: one attempt at a router-model decision, within a budget
 * PURPOSE  Every routing question resolves on time, with null for any failure.
 * SCOPE    askWithin and its options, for the questions of this folder
 */
import {
  type Answers,
  type DecideParams,
  type RouterModel,
  settleWithin,
} from "#main/providers/ixo/index.ts";
import type { Clock } from "#main/shared/clock.ts";

export interface DecisionOptions extends Pick<DecideParams, "signal" | "turnId" | "runId"> {
  router: Pick<RouterModel, "isEnabled" | "skipsRoutingLanes" | "decideSafe">;
  clock: Pick<Clock, "after" | "monotonic">;
  timeoutMs?: number | undefined;
}

export async function askWithin(
  request: Pick<DecideParams, "state" | "questions">,
  defaultMs: number,
  { router, clock, signal, turnId, runId, timeoutMs: givenMs = 0 }: DecisionOptions,
): Promise<Answers | null> {
  const timeoutMs = givenMs > 0 ? givenMs : defaultMs;
  const ask = async () =>
    router.decideSafe({ ...request, signal, turnId, runId, timeoutMs, maxAttempts: 1 });
  return (await settleWithin(ask(), timeoutMs, clock))?.answers ?? null;
}

export function asksRoutingLanes({ router }: DecisionOptions): boolean {
  return !router.skipsRoutingLanes() && router.isEnabled();
}
