/**
 * NAME     workflow-tape: shows a cross-app workflow as one row beside Moxel
 * PURPOSE  The user sees which app comes next and how far along they are.
 * SCOPE    Exports createWorkflowTape.
 * NOTES    An agent run shows its steps on the same tape, and has priority.
 */
import type { TapeMessage } from "#bridge/types/say.ts";
import type { CrossAppWorkflow, Directive } from "#main/moxel/walkthrough/cross-app-workflow.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import type { OverlayFleet } from "#main/overlay/fleet/index.ts";

const TITLE_MAX = 80;
const ALL_DONE = "All steps done";
const DONE_MS = 5000;
/** The row of an abandoned workflow is hidden after this long. */
const IDLE_MS = 10 * 60_000;

interface Deps {
  clock: Pick<Clock, "after">;
  overlays: Pick<
    OverlayFleet,
    "ensureMoxelOverlay" | "primaryOverlay" | "sendOverlayEvent" | "tellOverlay"
  >;
  runTapeUp: () => boolean;
}

export interface WorkflowTape {
  paintWorkflowDirective: (workflow: CrossAppWorkflow, directive: Directive) => void;
  /** Does nothing if the row belongs to another workflow. */
  hide: (workflow: CrossAppWorkflow) => void;
}

export function createWorkflowTape({ clock, overlays, runTapeUp }: Deps): WorkflowTape {
  let shown: { workflow: CrossAppWorkflow; stopTimer: () => void } | null = null;

  /** Returns false if the tape cannot be shown now. */
  function _softTape(steps: TapeMessage["steps"], title: string): boolean {
    const win = runTapeUp() ? null : overlays.ensureMoxelOverlay();
    if (win) overlays.sendOverlayEvent(win, "overlay:tape", { steps, ...(title && { title }) });
    return win !== null;
  }

  function show(workflow: CrossAppWorkflow, directive: Directive): void {
    const isOver = directive.kind === "done";
    const label = rowLabel(workflow, directive);
    const title = cutText(workflow.goal, TITLE_MAX);
    if (!_softTape([{ label, status: isOver ? "done" : "pending" }], title)) return;
    shown?.stopTimer();
    shown = { workflow, stopTimer: clock.after(isOver ? DONE_MS : IDLE_MS, () => hide(workflow)) };
  }

  function hide(workflow: CrossAppWorkflow): void {
    if (shown?.workflow !== workflow) return;
    shown.stopTimer();
    shown = null;
    const win = runTapeUp() ? null : overlays.primaryOverlay();
    if (win) overlays.tellOverlay(win, "overlay:tape-clear", {});
  }

  return {
    paintWorkflowDirective: (workflow, directive) => attempt(() => show(workflow, directive)),
    hide,
  };
}

export function rowLabel(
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
