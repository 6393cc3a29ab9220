/**
 * NAME     warm-target: how the coding tool is warmed for the next typed question
 * PURPOSE  the question finds a child that was started exactly as its own call is routed
 * SCOPE    warmTargetFor; ASK_EFFORT, which every typed question names
 */
export const ASK_EFFORT = "medium";

export function warmTargetFor({ askEffort }: { askEffort?: string | null }): {
  feature: "ask";
  effort?: string;
} {
  return askEffort ? { feature: "ask", effort: askEffort } : { feature: "ask" };
}
