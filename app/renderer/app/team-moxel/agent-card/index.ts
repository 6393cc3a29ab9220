/**
 * NAME     agent-card: shows where a task stands, beside Moxel
 * PURPOSE  This window is closed while Moxel works, so its questions and refusals go to Moxel's card.
 * SCOPE    renderAgentCard, called at each phase of a task
 */
import type { StatedStep } from "#page/lib/common/step-words.ts";
import { agentErrorNote } from "../../agent-plans/error-notes.ts";
import type { RunResult } from "../../agent-plans/run-watch.ts";
import {
  agentNotchConsent,
  agentNotchConsentClear,
  agentNotchConsentInTurn,
  type NotchConsent,
  type NotchPlan,
} from "./notch-consent.ts";

interface PlanCard {
  task: string;
  plan: readonly StatedStep[];
  onApprove: () => unknown;
  /** False once another task or another account has taken this one's place. */
  isWanted: () => boolean;
}

export type AgentCard =
  | { phase: "planning" | "running" }
  | { phase: "question"; question: string }
  | { phase: "error"; reason: string; message?: string | undefined }
  | ({ phase: "countdown"; seconds: number } & PlanCard)
  /** `restaged`: the screen changed, and this is the new plan. */
  | ({ phase: "review"; restaged?: boolean } & PlanCard)
  | { phase: "done"; result: RunResult };

const CANCEL = { id: "agent-cancel", label: "Cancel" } as const;
const APPROVE = { id: "agent-approve", label: "Approve & run" } as const;
const RUN_NOW = { id: "agent-now", label: "Run now" } as const;

export function renderAgentCard(card: AgentCard): void {
  switch (card.phase) {
    case "planning":
      return agentNotchConsentClear(); // a question about the task before
    case "running":
      return; // the main process shows the steps
    case "question":
      return tell(card.question, "info");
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
  const { task, plan: steps, onApprove } = card;
  const counts = card.phase === "countdown";
  const plan: NotchPlan = counts
    ? { kind: "countdown", task, steps, seconds: card.seconds }
    : { kind: card.restaged ? "restaged" : "review", task, steps };
  const actions = [counts ? RUN_NOW : APPROVE, CANCEL];
  const onCovered = () => void askAgain(card);
  if (!(await agentNotchConsent({ plan, actions, onApprove, onCovered }))) agentCardUnshown();
}

/** Another question took the card's place. After it, only a press starts the plan. */
async function askAgain(card: PlanCard): Promise<void> {
  const { task, plan: steps, onApprove, isWanted } = card;
  const consent: NotchConsent = {
    plan: { kind: "review", task, steps, waits: true },
    actions: [APPROVE, CANCEL],
    onApprove,
    onCovered: () => void askAgain(card),
  };
  if (!(await agentNotchConsentInTurn(consent, isWanted))) agentCardUnshown();
}

/** Nothing may run that the user could not read. */
export function agentCardUnshown(): void {
  tell(agentErrorNote("not-shown"), "warning");
}

function tell(message: string, kind: "info" | "warning"): void {
  void window.ov.agentTell({ message, kind }).catch(() => {});
}
