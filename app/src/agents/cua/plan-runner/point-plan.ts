/**
 * NAME     point-plan: makes a click of what the character points at
 * PURPOSE  Only a control that was found by its exact name may be clicked.
 * SCOPE    buildPointPlan and isActuable; pure
 */
import { isRecord } from "#main/shared/values.ts";
import type { ClickStep } from "../plans/plan-step.ts";

type Grounded = Record<string, unknown> & { groundLabel: string };

export function isActuable(point: unknown): point is Grounded {
  if (!isRecord(point)) return false;
  const { grounded, groundMatch, groundLabel } = point;
  const isNamed = typeof groundLabel === "string" && groundLabel.trim() !== "";
  return grounded === true && groundMatch === "exact" && isNamed;
}

/** Returns no step for anything but a confident result. */
export const buildPointPlan = (point: unknown): ClickStep[] =>
  isActuable(point)
    ? [{ verb: "click", target: point.groundLabel, why: "actuate pointed element" }]
    : [];
