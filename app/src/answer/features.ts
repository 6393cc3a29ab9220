/**
 * NAME     features: the typed lanes
 * PURPOSE  A feature name from a page is accepted only if it is listed here.
 * SCOPE    AnswerFeature, FEATURES, TRANSCRIPT_TURNS
 */
export type AnswerFeature = "ask" | "moxel" | "cue" | "brief";

/**
 * All of these ask about the screen. "cue" and "brief" belong to the Notetaker and run in its own
 * lanes.
 */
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
