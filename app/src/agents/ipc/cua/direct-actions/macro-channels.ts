/**
 * NAME     macro-channels: records, replays, lists and deletes macros
 * PURPOSE  A macro holds what to do, and never the consent to do it.
 * SCOPE    macroSave, macroRun, macroList and macroDelete, for the `cua:macro-` channels
 */
import { planActions, stepLabel } from "#main/agents/cua/action-planner/index.ts";
import { planNeedsConfirm } from "#main/agents/cua/agent-policy/index.ts";
import type { ExecSessionSnapshot } from "#main/agents/cua/exec-session/index.ts";
import type { MacroRow, MacroStore } from "#main/agents/cua/plans/macros.ts";
import { AGENT_PLAN_FEATURE, createPlanAsk } from "#main/agents/cua/plans/plan-ask.ts";
import { askNeedsYou } from "#main/agents/gates/needs-you/index.ts";
import { sameApp } from "#main/agents/gates/open-target/index.ts";
import { TASK_MAX_LENGTH } from "#main/shared/task-length.ts";
import { toText } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { stepsNeedYou } from "../front-surface.ts";
import { type CuaRefusal, refuse, runRefused } from "../gates.ts";
import { meteredHandler } from "../metering.ts";
import { startPlanSession } from "../plan-session.ts";
import { type PlanRunDeps, replanner } from "../plans/plan-run.ts";
import { isSelfInFront, noPlan, opensFirst, providerOf } from "../plans/plan-task.ts";
import { readyConfirm } from "../ready-confirm.ts";

export interface MacroDeps extends PlanRunDeps {
  macros: MacroStore;
}

/** Null if macros may be used. */
function off({ settings }: Pick<MacroDeps, "settings">): CuaRefusal | null {
  const { enabled, macros } = settings().cua;
  return enabled ? (macros ? null : refuse("macros-disabled")) : refuse("cua-disabled");
}

/** Plans the task on what is in front, and runs nothing. */
export async function macroSave(
  name: unknown,
  words: unknown,
  deps: MacroDeps,
): Promise<{ ok: true; id: string } | CuaRefusal> {
  const refusal = off(deps);
  if (refusal) return refusal;
  if (typeof words !== "string" || !words.trim()) return refuse("bad-task");
  const task = cutText(words.trim(), TASK_MAX_LENGTH);
  const asked = askNeedsYou(task); // a password in it must reach no model
  if (asked.needsYou) return refuse("needs-you", { why: asked.why });
  const front = await deps.readFront().catch(() => null);
  const read = front?.granted ? front : null;
  const provider = providerOf(deps);
  if (typeof provider === "string") return refuse(provider);
  const meter = deps.planMeter();
  try {
    const runId = await meter.runId();
    const ask = createPlanAsk(provider, { feature: AGENT_PLAN_FEATURE, runId, clock: deps.clock });
    const plan = await planActions(task, read && { targets: read.targets }, ask);
    if ("question" in plan || plan.length === 0) return refuse(noPlan(ask) ?? "nothing-to-do");
    const needsYou = stepsNeedYou(plan, read, task);
    if (needsYou) return needsYou;
    const saved = deps.macros.add({ name: toText(name), task, app: read?.app ?? "", steps: plan });
    return saved.ok ? saved : refuse(saved.reason);
  } catch (error) {
    return runRefused(error);
  } finally {
    await meter.settle("rejected", 0);
  }
}

export function macroList(deps: MacroDeps): { ok: true; macros: MacroRow[] } | CuaRefusal {
  return off(deps) ?? { ok: true, macros: deps.macros.list() };
}

export function macroDelete(id: unknown, deps: MacroDeps): { ok: true } | CuaRefusal {
  if (off(deps)) return refuse("macros-disabled");
  if (typeof id !== "string") return refuse("bad-id");
  const deleted = deps.macros.delete(id);
  return deleted.ok ? deleted : refuse(deleted.reason);
}

export async function macroRun(
  id: unknown,
  consent: unknown,
  deps: MacroDeps,
): Promise<{ ok: true; session: ExecSessionSnapshot } | CuaRefusal> {
  const refusal = off(deps);
  if (refusal) return refusal;
  if (consent !== true) return refuse("no-consent");
  if (typeof id !== "string") return refuse("bad-id");
  const macro = deps.macros.get(id);
  if (!macro || macro.steps.length === 0) return refuse("macro-not-found");
  if (deps.sessions.inputBusy()) return refuse("agent-busy");
  const { steps, task } = macro;
  deps.cuaSyncEnv();
  const needsYou = stepsNeedYou(steps, null, task);
  if (needsYou) return needsYou;
  const front = await deps.readFront().catch(() => null);
  if (isSelfInFront(front, deps)) return refuse("self-frontmost");
  if (!opensFirst(steps) && !sameApp(front?.app, macro.app)) return refuse("target-changed");

  return meteredHandler(deps.runMeter(), async (meter) => {
    try {
      await meter.runId();
    } catch (error) {
      return runRefused(error);
    }
    const title = task.trim() || "Replay macro";
    const policy = deps.policy();
    const plan = { title, steps: steps.map(stepLabel) };
    const isAllowed =
      !planNeedsConfirm(steps, policy) ||
      (await deps.cards.confirmAgentPlan(plan).catch(() => false));
    if (!isAllowed) return refuse("not-approved");
    const session = startPlanSession(
      {
        steps,
        title,
        task,
        app: front?.app ?? "",
        pid: front?.pid,
        policy,
        meter,
        confirmStep: (step, question) => readyConfirm(step, question, deps),
        replan: replanner(task, meter, deps),
      },
      deps,
    );
    return session ? { ok: true, session: session.toJSON() } : refuse("agent-busy");
  });
}
