/**
 * NAME     plan-flow: has Moxel do a typed task in other apps
 * PURPOSE  Every plan is shown first, and runs only after the user's own answer to it.
 * SCOPE    agentFlow for a typed task; runApprovedPlan for every approved plan; startAgentPlans
 * NOTES    The main process keeps the approval itself. A consent that this page sends starts nothing without it.
 */
import { countdownAllowed, type StatedStep } from "#page/lib/common/step-words.ts";
import { sleep } from "#page/lib/dom/sleep.ts";
import { attempt } from "#page/lib/common/attempt.ts";
import { pageState } from "../page-state.ts";
import { closeSettingsWindow } from "../settings-window/index.ts";
import { renderAgentCard } from "../team-moxel/agent-card/index.ts";
import { dropPlanCards } from "../team-moxel/agent-card/notch-consent.ts";
import { type RunResult, watchExecSession } from "./run-watch.ts";

/** Time in which a routine plan can be cancelled before it starts by itself. */
const CANCEL_SECONDS = 5;
const LEAVE_MS = 1_500;

/** What the main process answers. Which fields are there depends on the request and on the refusal. */
interface Reply {
  ok: boolean;
  reason?: string;
  message?: string;
  question?: string;
  plan?: readonly StatedStep[];
  session?: { id?: string };
  /** Screen control is now on. */
  enabled?: boolean;
}
/** The task needs screen control. The other fields name the app that the main process read in front. */
interface ScreenOffer extends Reply {
  available?: boolean;
  unavailable?: string;
  /** Screen control is switched on. */
  computerUse?: boolean;
  pid?: number;
  app?: string;
  displayId?: number;
}

/** Incremented by every task. A plan that arrives after the next task was typed is dropped. */
let lastTask = 0;

export function startAgentPlans(): void {
  window.ov.on("auth:changed", () => {
    lastTask++;
    dropPlanCards(); // or a countdown would run the plan for the next account
  });
}

/** Resolves to false if the task can't be done now, and the user has been told why. */
export async function agentFlow(words: string): Promise<boolean> {
  const task = words.trim();
  if (!task) return true;
  const id = ++lastTask;
  renderAgentCard({ phase: "planning" });
  await uncoverFrontApp();
  const reply: ScreenOffer = await ask(window.cua.planPreview(task));
  if (id !== lastTask) return true;

  const { ok, plan = [] } = reply;
  if (!ok || plan.length === 0) {
    const refusal = ok ? { ok: false, reason: "nothing-to-do" } : reply;
    return (await followRefusal(task, refusal)) || id !== lastTask;
  }
  const isWanted = () => id === lastTask;
  const card = { task, plan, isWanted, onApprove: () => runApprovedPlan(task, plan) };
  const { settings } = pageState;
  if (settings && countdownAllowed(settings, plan))
    renderAgentCard({ phase: "countdown", seconds: CANCEL_SECONDS, ...card });
  else renderAgentCard({ phase: "review", ...card });
  return true;
}

/** Resolves to true if the task runs on the screen instead, or the user turned that down. */
async function followRefusal(task: string, refusal: ScreenOffer): Promise<boolean> {
  const { reason = "plan-failed", message } = refusal;
  if (reason === "needs-computer-use") return agentComputerFlow(task, refusal);
  // What the task's words left open is asked on a card of the main process.
  if (reason !== "needs-clarification") renderAgentCard({ phase: "error", reason, message });
  return false;
}

/** Moxel works in the app behind this window. */
async function uncoverFrontApp(): Promise<void> {
  if (!document.hasFocus()) return;
  const hasLeft = new Promise((resolve) => {
    window.addEventListener("blur", resolve, { once: true });
  });
  await closeSettingsWindow();
  await Promise.race([hasLeft, sleep(LEAVE_MS)]);
}

/** The main process asks for the consent itself, and tells the user how the run ended. */
async function agentComputerFlow(task: string, offer: ScreenOffer): Promise<boolean> {
  const reply = await agentComputerLane(task, offer);
  if (!reply) return true;
  const { ok, session, reason = "computer-use-unavailable", message } = reply;
  const isRunning = ok && session?.id !== undefined;
  renderAgentCard(isRunning ? { phase: "running" } : { phase: "error", reason, message });
  return isRunning || reason === "not-approved";
}

/** Resolves null if another task or another account has taken this one's place. */
async function agentComputerLane(task: string, offer: ScreenOffer): Promise<Reply | null> {
  const id = lastTask;
  const { available, unavailable, computerUse, pid, app, displayId } = offer;
  if (!available) return { ok: false, reason: unavailable ?? "computer-use-unavailable" };
  if (!computerUse) {
    const { ok, enabled, reason = "not-approved" } = await ask(window.cua.computerEnable());
    if (id !== lastTask) return null;
    if (!ok || !enabled) return { ok: false, reason };
  }
  const reply = await ask(window.cua.computerRun(task, true, { pid, app, displayId }));
  return reply.ok || id === lastTask ? reply : null;
}

export interface RunOptions {
  /** The caller decides what follows a refusal, and tells the user. */
  noRetry?: boolean;
  onSession?: (session: { id: string }) => void;
}

/** Resolves undefined if nothing ran, and the user has been asked or told. */
export async function runApprovedPlan(
  task: string,
  plan: readonly StatedStep[],
  { noRetry = false, onSession }: RunOptions = {},
): Promise<RunResult | void> {
  const latest = lastTask;
  renderAgentCard({ phase: "running" });
  const reply = await ask(window.cua.run(task, true, [...plan]));
  const { ok, reason = "failed", plan: next = [], session } = reply;
  if (!ok) {
    if (noRetry) return { ok, reason };
    const isAskedAgain = reason === "plan-changed" || reason === "needs-approval";
    if (!isAskedAgain || next.length === 0) {
      await followRefusal(task, reply);
      return;
    }
    // The next task's card stays.
    if (latest !== lastTask) return renderAgentCard({ phase: "error", reason });
    const restaged = reason === "plan-changed";
    const onApprove = () => runApprovedPlan(task, next);
    const isWanted = () => latest === lastTask;
    return renderAgentCard({ phase: "review", restaged, task, plan: next, onApprove, isWanted });
  }
  const id = session?.id;
  if (id) attempt(() => onSession?.({ id }));
  const result: RunResult = id ? await watchExecSession(id) : { ok: true };
  if (!noRetry) renderAgentCard({ phase: "done", result });
  return result;
}

/** A request that does not reach the main process counts as refused. */
async function ask(request: Promise<unknown>): Promise<Reply> {
  try {
    return Object(await request);
  } catch {
    return { ok: false, reason: "error" };
  }
}
