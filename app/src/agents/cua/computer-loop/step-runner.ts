/**
 * NAME     step-runner: takes the steps of a screen-control action in order
 * PURPOSE  Stands in for the plan runner, which is not built yet, wherever the screen-control loop runs without the app.
 * SCOPE    createStepRunner, for `runnerRun` of ComputerRunOptions
 */
import type {
  StepResult,
  StepRunOptions,
  StepRunResult,
} from "#main/agents/cua/computer-loop/types.ts";
import type { VerbResult } from "#main/agents/cua/input-helper/types.ts";
import type { OpenAppStep, PlanStep } from "#main/agents/cua/plans/plan-step.ts";
import { sleep } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { boxCenter, type Point } from "#page/lib/common/geometry.ts";

interface Deps {
  clock: Clock;
  open?: (step: OpenAppStep) => Promise<StepResult>;
}

export function createStepRunner({ clock, open }: Deps) {
  return async (steps: readonly PlanStep[], options: StepRunOptions): Promise<StepRunResult> => {
    const results: StepResult[] = [];
    for (const step of steps) {
      results.push(await takeStep(step, options));
      if (results.at(-1)?.ok !== true) return { ok: false, results };
    }
    return { ok: true, results };
  };

  async function takeStep(step: PlanStep, options: StepRunOptions): Promise<StepResult> {
    const { signal, onAction, actionHoldMs, confirmStep } = options;
    const stopped = { ok: false, reason: "aborted" };
    if (signal.aborted) return stopped;
    if (!(await confirmStep(step))) return { ok: false, reason: "policy-unconfirmed" };
    const at = "x" in step ? { x: step.x, y: step.y } : null;
    if (at && "bounds" in step && step.bounds && !isIn(step.bounds, at))
      return { ok: false, reason: "out-of-display" };
    await onAction?.({ phase: "before", ...at });
    if (actionHoldMs > 0) await sleep(clock, actionHoldMs, signal).catch(() => {});
    return signal.aborted ? stopped : act(step, options);
  }

  async function act(step: PlanStep, { verbs, signal }: StepRunOptions): Promise<StepResult> {
    if (step.verb === "open_app")
      return open ? open(step) : { ok: false, reason: "unsupported-verb" };
    const done = await post(step, verbs, signal);
    return done ?? { ok: false, reason: "unknown-verb" };
  }
}

const isIn = (box: { x: number; y: number; w: number; h: number }, { x, y }: Point): boolean => {
  const middle = boxCenter(box);
  return Math.abs(x - middle.x) <= box.w / 2 && Math.abs(y - middle.y) <= box.h / 2;
};

async function post(
  step: PlanStep,
  verbs: StepRunOptions["verbs"],
  signal: AbortSignal,
): Promise<VerbResult | null> {
  switch (step.verb) {
    case "type":
      return verbs.type({ ...step, signal });
    case "press":
      return verbs.press({ ...step, signal });
    case "point_click":
    case "point_drag":
    case "point_scroll":
    case "point_move":
    case "point_down":
    case "point_up": {
      const hid = step.delivery === "pointer";
      const { pid = 0 } = step;
      const args = { ...step, hid, pid, signal };
      if (step.verb === "point_click") return verbs.click({ ...step, ...args });
      if (step.verb === "point_drag") return verbs.drag({ ...args, from: step.from, to: step });
      if (step.verb === "point_move") return verbs.move({ ...args, held: step.held });
      if (step.verb === "point_down") return verbs.down(args);
      if (step.verb === "point_up") return verbs.up({ pid });
      const isSideways = step.direction === "left" || step.direction === "right";
      return verbs.scroll({ ...step, ...args, ...(isSideways && { axis: "h" }) });
    }
    case "click":
    case "scroll":
    case "wait":
    case "open_url":
    case "open_app":
      return null;
  }
}
