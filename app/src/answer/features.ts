/**
 * NAME     features: the typed lanes
 * PURPOSE  A feature name from a page is accepted only if it is listed here.
 * SCOPE    AnswerFeature, FEATURES, TRANSCRIPT_TURNS
 */
/**
 * "ask": a typed question. "moxel": typed words that address Moxel or ask for a task (see `routeTyped`). "cue" and "brief":
 * what the Notetaker offers during a call.
 */
export type AnswerFeature = "ask" | "moxel" | "cue" | "brief";

/** All of these ask about the screen. Those of the Notetaker run in lanes of their own. */
export const FEATURES: ReadonlyMap<string, { readonly needsScreen: true }> = new Map(
  (["ask", "moxel", "cue", "brief"] satisfies AnswerFeature[]).map((name) => [
    name,
    { needsScreen: true },
  ]),
);

/** Default number of recent transcript turns that each lane sends. */
export const TRANSCRIPT_TURNS: Readonly<Record<AnswerFeature, number>> = {
  ask: 24,
  moxel: 12,
  cue: 12,
  brief: 16,
};
