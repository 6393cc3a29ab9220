/**
 * NAME     policy-action: states one step as the policy judges it
 * PURPOSE  The policy knows tools, not the many ways in which a lane writes a step.
 * SCOPE    actionFromStep and verbToTool; pure
 */
import type { AxFrontmostRead } from "#main/screen/ax/reader/types.ts";
import type { PlanStep } from "../plans/plan-step.ts";
import { MANAGED } from "./managed.ts";

export interface PolicyAction {
  tool: string;
  args?: {
    delivery_mode?: string;
    /** The keys, in lower case. */
    chord?: string;
    scope?: string;
    target?: { scope?: string };
  };
  /** The step's own words, for the check of steps that only the user may take. */
  step?: { verb: string; target?: string; text?: string; keys?: string; why?: string };
  /** The window in which a planned step acts. */
  front?: FrontWindow;
}

export type FrontWindow = Pick<AxFrontmostRead, "app" | "targets">;

/** Returns null for a step that is no input. */
export function verbToTool(step: PlanStep): string | null {
  switch (step.verb) {
    case "click":
    case "point_move":
      return "click";
    case "point_click":
      return step.button === "right" ? "right_click" : "click";
    case "type":
      return "type_text";
    case "press":
      return step.keys.includes("+") ? "hotkey" : "press_key";
    case "scroll":
    case "point_scroll":
      return "scroll";
    case "open_url":
    case "open_app":
      return "launch_app";
    case "point_drag":
    case "point_down":
    case "point_up":
      return "drag";
    case "wait":
    default: // a plan can come from outside
      return null;
  }
}

export function actionFromStep(step: PlanStep): PolicyAction | null {
  const tool = verbToTool(step);
  if (!tool) return null;
  const byPointer =
    "delivery" in step && step.delivery === "pointer" && MANAGED.pointerTools.has(tool);
  const { verb, scope, why } = step;
  return {
    tool,
    args: {
      delivery_mode: byPointer ? "pointer" : "background",
      ...(verb === "press" && { chord: step.keys.toLowerCase() }),
      ...(scope && { scope }),
    },
    step: {
      verb,
      ...("target" in step && step.target !== undefined && { target: step.target }),
      ...(verb === "type" && { text: step.text }),
      ...(verb === "press" && { keys: step.keys }),
      ...(why !== undefined && { why }),
    },
  };
}
