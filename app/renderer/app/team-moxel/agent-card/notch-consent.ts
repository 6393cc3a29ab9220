/**
 * NAME     notch-consent: asks for the user's approval of a plan on Moxel's card
 * PURPOSE  The main process writes the card, keeps it until it is answered, and records the answer. Here it only starts
 *          what was approved.
 * SCOPE    askForPlan, dropPlanCards
 */
import type { StatedStep } from "#page/lib/common/step-words.ts";

export interface NotchPlan {
  kind: "review" | "restaged" | "lane" | "countdown";
  task: string;
  steps: readonly StatedStep[];
  /** Only a countdown has them. */
  seconds?: number;
}

export interface PlanCard {
  /** "cancelled" also if the card was taken down; "unshown" if it could not be shown. */
  readonly answer: Promise<"approved" | "cancelled" | "unshown">;
  /** Takes the card down. Its plan is not approved. */
  readonly close: () => void;
}

const APPROVE = { id: "agent-approve", label: "Approve & run" } as const;
const RUN_NOW = { id: "agent-now", label: "Run now" } as const;
const CANCEL = { id: "agent-cancel", label: "Cancel" } as const;

let lastCard = 0;

export function askForPlan(plan: NotchPlan): PlanCard {
  const { ov } = window;
  const name = `plan-${++lastCard}`;
  const actions = [plan.kind === "countdown" ? RUN_NOW : APPROVE, CANCEL];
  const ended = ov.agentNotchCard({ name, plan, actions }).catch(() => null);
  return {
    answer: ended.then((end) => {
      if (!end?.ok) return "unshown";
      return end.answer === "agent-cancel" ? "cancelled" : "approved";
    }),
    close: () => void ov.agentNotchCardClear(name).catch(() => {}),
  };
}

/** Takes the cards of all plans down, for the next account. */
export const dropPlanCards = (): void => void window.ov.agentNotchCardClear().catch(() => {});
