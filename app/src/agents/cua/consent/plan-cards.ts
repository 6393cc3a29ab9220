/**
 * NAME     plan-cards: asks about steps that the user has not read yet
 * PURPOSE  A task was approved, but its steps were made or changed only afterwards.
 * SCOPE    createPlanCards
 */
import { oneLine } from "#page/lib/common/step-words.ts";
import { CARD_TEXT_MAX } from "#page/lib/moxel/say-card/limits.ts";
import { askToRun, stepLabel, withRows } from "../plan-approval/card-text.ts";
import type { PlanStep } from "../plans/plan-step.ts";
import { askedInWords } from "../screen-control/computer-cards.ts";
import { CANT_SHOW_STEP, type CardAskDeps, type CardAsks } from "./card-ask.ts";

const ROWS_MAX = 12;
const PLAN_MS = 60_000;
const STEP_MS = 30_000;

export interface PlanCards {
  /** `steps`: their labels. Resolves true only on a yes. */
  readonly confirmAgentPlan: (plan: {
    title: string;
    steps: readonly string[];
  }) => Promise<boolean>;
  /** Asks for one step that was planned after the user's approval. */
  readonly confirmAgentReplanStep: (step: PlanStep) => Promise<boolean>;
}

export function createPlanCards(
  { askAgentCard }: Pick<CardAsks, "askAgentCard">,
  notice: CardAskDeps["notice"],
): PlanCards {
  return {
    async confirmAgentPlan({ title, steps }) {
      const labels = steps.map(oneLine).filter(Boolean);
      const head = askToRun(title);
      let shown = Math.min(labels.length, ROWS_MAX);
      while (shown > 1 && withRows(head, labels, shown).length > CARD_TEXT_MAX) shown--;
      const text = withRows(head, labels, shown);
      if (text.length > CARD_TEXT_MAX) {
        notice(CANT_SHOW_STEP, "error");
        return false;
      }
      return askAgentCard({ act: askedInWords(head).act, text }, PLAN_MS);
    },
    async confirmAgentReplanStep(step) {
      const label = oneLine(stepLabel(step)) || "This step";
      const text = `The plan changed. Allow this step?\n${label}`;
      const isAllowed = await askAgentCard({ act: "allow", text }, STEP_MS);
      if (!isAllowed) notice("Stopped. You didn’t approve the changed step.");
      return isAllowed;
    },
  };
}
