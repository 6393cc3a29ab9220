/**
 * NAME     posted-steps: the steps of a rated action as the input helper gets them
 * PURPOSE  The character's way to the point, or the user's talk keys, can take seconds. The helper therefore looks once
 *          more whether the rated window and menu item are still under the point.
 * SCOPE    postedSteps
 */
import { distanceBetween } from "#page/lib/common/geometry.ts";
import { isMenuItem } from "../../input-helper/argv.ts";
import { TITLE_MAX } from "../../input-helper/clean-answer.ts";
import type { PlanStep } from "../../plans/plan-step.ts";
import type { MappedAction } from "../../screen-control/map-member.ts";
import type { StepReads } from "../rating/step-reads.ts";
import type { Run } from "../run-state.ts";

/** Closer than this, the pointer is there already. */
const SAME_PT = 1;

export function postedSteps(run: Run, { steps }: MappedAction, reads: StepReads): PlanStep[] {
  return steps.flatMap((step) => heldSteps(run, step)).map((step) => expecting(run, step, reads));
}

/** While the button is down a move drags, and the button comes up only where the pointer is. */
function heldSteps({ pressed, cursorDip }: Run, step: PlanStep): PlanStep[] {
  if (!pressed) return [step];
  if (step.verb === "point_move") return [{ ...step, held: true }];
  if (step.verb !== "point_up" || !cursorDip || distanceBetween(cursorDip, step) < SAME_PT)
    return [step];
  return [{ ...step, verb: "point_move", held: true }, step];
}

function expecting(run: Run, step: PlanStep, { probe, probeTo }: StepReads): PlanStep {
  if (!("x" in step) || step.verb === "point_up" || !probe) return step;
  if (step.verb === "point_move" && step.held) return step; // the system draws what is dragged under the pointer
  const { windowId, menu } = probe;
  // Both ends of a drag must lie in the window, as one number stands for them.
  if (windowId === null || (step.verb === "point_drag" && probeTo?.windowId !== windowId))
    return step;
  const isWholeTitle = menu !== undefined && menu.title.length < TITLE_MAX;
  const checksMenu =
    step.verb === "point_click" && run.options.hid && isWholeTitle && isMenuItem(menu);
  return { ...step, expectWindow: windowId, ...(checksMenu && { expectMenu: menu }) };
}
