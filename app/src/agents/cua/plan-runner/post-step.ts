/**
 * NAME     post-step: puts one step into the app, through the lane's verbs
 * PURPOSE  Maps each kind of step to its verb. What the run may not do fails here.
 * SCOPE    post, for exec-step.ts
 */
import { isChat, lineBreakKeys } from "#main/agents/gates/step-effect/index.ts";
import { sleep } from "#main/shared/async.ts";
import type { Point } from "#page/lib/common/geometry.ts";
import { judgeStep } from "../agent-policy/index.ts";
import { type Launcher, webAddress } from "../launcher.ts";
import type { PlanStep, PointStep, TypeStep } from "../plans/plan-step.ts";
import { pointInBounds } from "./resolve-center.ts";
import type { RunState } from "./run-state.ts";
import type { RunStepResult } from "./types.ts";

/** How a verb has ended. */
export type Posted = Pick<RunStepResult, "ok" | "reason" | "detail" | "slow" | "surface">;

const refuse = (reason: string): Posted => ({ ok: false, reason });

/** `at`: where the target of a click is now. */
export async function post(
  step: PlanStep,
  at: Point | null,
  { run, launcher }: { run: RunState; launcher: Launcher },
): Promise<Posted> {
  const { verbs, signal, pointVerbs, isCompiled } = run.options;
  const pid = targetPid(run);
  switch (step.verb) {
    case "click":
      return at ? verbs.click({ ...at, pid, signal }) : refuse("target-not-found");
    case "type":
      return pointVerbs ? verbs.type({ ...step, signal }) : typeInParts(step, run);
    case "press":
      if (step.held && !pointVerbs) return refuse("unsupported-verb");
      return verbs.press({ pid, ...step, isCompiled, signal });
    case "scroll":
      return verbs.scroll({ direction: step.direction, pid, signal });
    case "wait":
      await sleep(run.deps.clock, step.ms, signal).catch(() => {});
      return signal.aborted ? refuse("aborted") : { ok: true };
    case "open_url": {
      const url = webAddress(step.url, ["https:"]);
      return url ? launcher.open({ url }) : refuse("bad-open");
    }
    case "open_app":
      return pointVerbs ? launcher.open(step) : refuse("unsupported-verb");
    case "point_click":
    case "point_drag":
    case "point_scroll":
    case "point_move":
    case "point_down":
    case "point_up":
      return pointVerbs ? postAtPoint(step, run) : refuse("unsupported-verb");
    default:
      return refuse("unknown-verb"); // a plan can come from outside
  }
}

/** The run's own app also holds while the app in front cannot be read. */
const targetPid = ({ front, pid }: RunState): number | undefined => front?.pid ?? pid ?? undefined;

/**
 * A Tab or a line break presses something, so it is posted and judged as the key that it is, and the next part is
 * checked against the focus that it has reached.
 */
async function typeInParts(step: TypeStep, run: RunState): Promise<Posted> {
  const { verbs, signal, policy, isCompiled } = run.options;
  const { hid } = step;
  let { insert } = step;
  const pid = step.pid ?? targetPid(run);
  const { app: bundle, url } = run.front ?? {};
  const parts = step.text.split(/(\r\n|[\r\n\t])/).filter(Boolean);
  const lastText = parts.findLastIndex((part) => !/^[\r\n]/.test(part));
  // In a chat a Return sends, so only the one at the end is pressed.
  const breakKeys = (at: number): string =>
    at < lastText && isChat({ bundle, url }) ? lineBreakKeys(bundle) : "return";
  let done: Posted = { ok: true };
  for (const [at, part] of parts.entries()) {
    if (signal.aborted) return refuse("aborted");
    const keys = part === "\t" ? "tab" : /^[\r\n]/.test(part) ? breakKeys(at) : null;
    if (keys) {
      const { decision, rule } = judgeStep(policy, { verb: "press", keys });
      if (decision === "deny") return { ok: false, reason: "policy-denied", detail: rule };
    }
    done = keys
      ? await verbs.press({ keys, pid, signal })
      : await verbs.type({ text: part, insert, hid, isCompiled, pid, signal });
    if (!done.ok) return done;
    // The field may have kept the line break. Setting it again would replace the lines before.
    if (keys === "tab") ({ insert } = step);
    else if (keys) insert = true;
  }
  return done;
}

async function postAtPoint(step: PointStep, { options }: RunState): Promise<Posted> {
  const { verbs, signal } = options;
  const isInside = pointInBounds(step, step.bounds);
  if (!isInside && step.verb !== "point_up") return refuse("out-of-display"); // a held button must come up
  const { x, y, pid = 0, modifiers, expectWindow } = step;
  const hid = step.delivery === "pointer";
  const args = { x, y, pid, modifiers, expectWindow, hid, signal };
  switch (step.verb) {
    case "point_click": {
      const { button, clicks, expectMenu } = step;
      return verbs.click({ ...args, button, clicks, expectMenu });
    }
    case "point_drag":
      return verbs.drag({ ...args, from: step.from, to: { x, y } });
    case "point_scroll": {
      const { direction, amount } = step;
      const isSideways = direction === "left" || direction === "right";
      return verbs.scroll({
        ...args,
        direction,
        amount,
        ...(isSideways && { axis: "h" as const }),
      });
    }
    case "point_move":
      return verbs.move({ ...args, held: step.held });
    case "point_down":
      return verbs.down(args);
    case "point_up":
      return verbs.up({ pid });
  }
}
