/**
 * NAME     agent-card: shows where a task stands, beside Moxel
 * PURPOSE  This window is closed while Moxel works, so its questions and refusals go to Moxel's card.
 * SCOPE    renderAgentCard, called at each phase of a task
 */
import type { StatedStep } from "#page/lib/common/step-words.ts";
import { agentErrorNote } from "../../agent-plans/error-notes.ts";
import type { RunResult } from "../../agent-plans/run-watch.ts";
import { askForPlan, type NotchPlan, type PlanCard } from "./notch-consent.ts";

interface Review {
  task: string;
  plan: readonly StatedStep[];
  onApprove: () => unknown;
  /** False once another task or another account has taken this one's place. */
  isWanted: () => boolean;
}

export type AgentCard =
  | { phase: "planning" | "running" }
  | { phase: "error"; reason: string; message?: string | undefined }
  | ({ phase: "countdown"; seconds: number } & Review)
  /** `restaged`: the screen changed, and this is the new plan. */
  | ({ phase: "review"; restaged?: boolean } & Review)
  | { phase: "done"; result: RunResult };

/** The plan of the latest task. */
let asking: PlanCard | null = null;

export function renderAgentCard(card: AgentCard): void {
  switch (card.phase) {
    case "planning":
      return dropCard(); // a question about the task before
    case "running":
      return; // the main process shows the steps
    case "error":
      return tell(agentErrorNote(card.reason, card.message), "warning");
    case "countdown":
    case "review":
      return void askForApproval(card);
    case "done":
      if (!card.result.ok) tell(agentErrorNote(card.result.reason), "warning");
  }
}

async function askForApproval(
  card: Extract<AgentCard, { phase: "countdown" | "review" }>,
): Promise<void> {
  const { task, plan: steps } = card;
  const plan: NotchPlan =
    card.phase === "countdown"
      ? { kind: "countdown", task, steps, seconds: card.seconds }
      : { kind: card.restaged ? "restaged" : "review", task, steps };
  asking?.close();
  const one = askForPlan(plan);
  asking = one;
  const answer = await one.answer;
  if (asking !== one) return;
  asking = null;
  if (answer === "approved" && card.isWanted()) card.onApprove();
  if (answer === "unshown") agentCardUnshown();
}

function dropCard(): void {
  asking?.close();
  asking = null;
}

/** Nothing may run that the user could not read. */
export function agentCardUnshown(): void {
  tell(agentErrorNote("not-shown"), "warning");
}

function tell(message: string, kind: "info" | "warning"): void {
  void window.ov.agentTell({ message, kind }).catch(() => {});
}
