/**
 * NAME     workflow-tape: a workflow across apps, as one row beside him
 * PURPOSE  the user sees which app comes next and how far they are
 * SCOPE    _paintWorkflowDirective, over the progress tape
 */
import type { CrossAppWorkflow, Directive } from "#main/moxel/cross-app-workflow.ts";
import { attempt } from "#main/shared/attempt.ts";
import { cutText } from "#main/shared/cut-text.ts";

const TITLE_MAX = 80;
const ALL_DONE = "All steps done";

export interface TapeStep {
  label: string;
  status: "done" | "pending";
}
/** A passing tape: a run's own goes before it. */
export type SoftTape = (rows: readonly TapeStep[], title?: string) => void;

export function createWorkflowPainter(softTape: SoftTape) {
  return function _paintWorkflowDirective(workflow: CrossAppWorkflow, directive: Directive): void {
    const isOver = directive.kind === "done";
    const row: TapeStep = {
      label: _rowLabel(workflow, directive),
      status: isOver ? "done" : "pending",
    };
    attempt(() => softTape([row], cutText(workflow.goal, TITLE_MAX) || undefined));
  };
}

export function _rowLabel(
  { index, phases }: Pick<CrossAppWorkflow, "index" | "phases">,
  directive: Directive,
): string {
  const place = `Step ${Math.min(index + 1, phases.length)} of ${phases.length}: `;
  switch (directive.kind) {
    case "switch-app":
      return `Switch to ${directive.needApp || "the next app"}`;
    case "point":
      return `${place}${directive.targetLabel || directive.phase.title}`;
    case "waiting":
      return `${place}${directive.phase.title || "waiting"}…`;
    case "advance":
      return `Next: ${directive.next.title}`;
    case "done":
      return ALL_DONE;
  }
}
