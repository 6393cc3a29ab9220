/**
 * NAME     lane-effort: the reasoning effort that a turn asks the provider for
 * PURPOSE  A spoken look answers quickly, and a plan gets time to think.
 * SCOPE    effortForIntent and the plan efforts, for spoken and typed turns; pure
 */

type Effort = "low" | "medium";

/** A lesson without a plan. */
export const TEACH_EFFORT: Effort = "low";
const REALTIME_EFFORT: Effort = "medium";
const SPOKEN_LOOK_EFFORT: Effort = "low";
const GUIDE_EFFORT: Effort = "medium";
export const PLAN_EFFORT: Effort = "medium";
export const LESSON_DRAW_EFFORT: Effort = "low";
export const GUIDE_PLAN_EFFORT: Effort = "medium";
export const GUIDE_DRAW_EFFORT: Effort = "low";

/** Returns undefined for an unplanned spoken lesson, where the provider chooses. */
export function effortForIntent(
  intent: string | null | undefined,
  { typed = false }: { typed?: boolean } = {},
): Effort | undefined {
  switch (intent ?? "") {
    case "teach":
      return typed ? TEACH_EFFORT : undefined;
    case "teach-draw":
      return LESSON_DRAW_EFFORT;
    case "guide":
      return GUIDE_EFFORT;
    case "guide-draw":
      return GUIDE_DRAW_EFFORT;
    case "point":
    case "chat":
    case "general":
      return typed ? REALTIME_EFFORT : SPOKEN_LOOK_EFFORT;
    default:
      return REALTIME_EFFORT;
  }
}
