/**
 * NAME     run-steps: has the plan runner take the steps of one action
 * PURPOSE  Screen control acts through the same runner, policy and verbs as every other lane.
 * SCOPE    runSteps
 */
import { createLog } from "#main/shared/log.ts";
import type { PlanStep } from "../../plans/plan-step.ts";
import type { Run } from "../run-state.ts";
import type { ActVerbs, StepRunOptions, StepRunResult } from "../types.ts";
import { guardVerbs, pointWhy, verbWhy } from "./guard-verbs.ts";

const log = createLog("screen-control");

export interface StepsOptions {
  /** How long a Stop can still cancel the step. */
  holdMs: number;
  onAction: StepRunOptions["onAction"];
  /** Changes the verbs before and after they are guarded. */
  inner?: (verbs: ActVerbs) => ActVerbs;
  outer?: (verbs: ActVerbs) => ActVerbs;
}

/** A run that throws answers one failed step. */
export async function runSteps(
  run: Run,
  steps: readonly PlanStep[],
  { holdMs, onAction, inner = (it) => it, outer = (it) => it }: StepsOptions,
): Promise<StepRunResult> {
  const { verbs, runnerRun, holdWait } = run.options;
  const guarded = guardVerbs(inner(verbs), {
    holdWait: () => holdWait(run.signal),
    verbWhy: () => verbWhy(run),
    pointWhy: (points) => pointWhy(run, points),
  });
  try {
    const done = await runnerRun(steps, {
      verbs: outer(guarded),
      signal: run.signal,
      verify: false,
      pointVerbs: true,
      maxSteps: steps.length,
      confirmStep: async ({ __cu }) => __cu?.approved === true,
      onAction,
      actionHoldMs: holdMs,
    });
    return done ?? { ok: false, results: [] };
  } catch (error) {
    log.warn("a step failed:", error);
    return { ok: false, results: [{ ok: false, reason: "exception" }] };
  }
}
