/**
 * NAME     warm-target: how to pre-start the coding tool for the next typed question
 * PURPOSE  The warm child process must be started with the same routing as the question's own call.
 * SCOPE    warmTargetFor; ASK_EFFORT, the effort level of every typed question
 */
export const ASK_EFFORT = "medium";

export function warmTargetFor({ askEffort }: { askEffort?: string | null }): {
  feature: "ask";
  effort?: string;
} {
  return askEffort ? { feature: "ask", effort: askEffort } : { feature: "ask" };
}
