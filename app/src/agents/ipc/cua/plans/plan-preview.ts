/**
 * NAME     plan-preview: shows the main window how a task would be done
 * PURPOSE  The user reads the steps before they approve them. Nothing runs here.
 * SCOPE    planPreview, for `cua:plan-preview`
 */
import { type Plan, planToTape } from "#main/agents/cua/action-planner/index.ts";
import type { ActionTape } from "#main/agents/cua/progress/action-tape.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { type CuaRefusal, refuse } from "../gates.ts";
import { planForApproval, type PlanForApprovalDeps } from "./plan-task.ts";

const TITLE_MAX = 80;

export interface PlanPreviewDeps extends PlanForApprovalDeps {
  tape: Pick<ActionTape, "driveTape">;
  /** No other app can be read for want of a permission. */
  accessibilityOff: () => boolean;
}

export async function planPreview(
  words: unknown,
  deps: PlanPreviewDeps,
): Promise<{ ok: true; plan: Plan; grounded: number; executed: false } | CuaRefusal> {
  if (!deps.settings().cua.enabled) return refuse("cua-disabled");
  if (typeof words !== "string" || !words.trim()) return refuse("bad-task");
  if (deps.accessibilityOff()) return refuse("accessibility-off");
  const task = words.trim();
  const planned = await planForApproval(task, deps);
  if (!planned.ok) return planned;
  const { plan, read } = planned;
  deps.tape.driveTape(planToTape(plan), { title: cutText(task, TITLE_MAX), isPreview: true });
  return { ok: true, plan, grounded: read?.targets.length ?? 0, executed: false };
}
