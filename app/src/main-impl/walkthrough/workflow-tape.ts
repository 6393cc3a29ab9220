/**
 * NAME     workflow-tape: a workflow across apps, as one row beside him
 * PURPOSE  the user sees which app comes next and how far they are
 * SCOPE    createWorkflowTape: _paintWorkflowDirective, over the progress tape
 * NOTES    a run shows its own steps there, and goes first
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
/** Nobody goes on with it. */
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
  _paintWorkflowDirective: (workflow: CrossAppWorkflow, directive: Directive) => void;
  /** Another workflow's row stays. */
  hide: (workflow: CrossAppWorkflow) => void;
}

export function createWorkflowTape({ clock, overlays, runTapeUp }: Deps): WorkflowTape {
  let shown: { workflow: CrossAppWorkflow; stopTimer: () => void } | null = null;

  /** False when it can't be shown now. */
  function _softTape(steps: TapeMessage["steps"], title: string): boolean {
    const win = runTapeUp() ? null : overlays.ensureMoxelOverlay();
    if (win) overlays.sendOverlayEvent(win, "overlay:tape", { steps, ...(title && { title }) });
    return win !== null;
  }

  function show(workflow: CrossAppWorkflow, directive: Directive): void {
    const isOver = directive.kind === "done";
    const label = _rowLabel(workflow, directive);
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
    _paintWorkflowDirective: (workflow, directive) => attempt(() => show(workflow, directive)),
    hide,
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
