/**
 * NAME     features: the typed lanes
 * PURPOSE  a name from outside is a lane only when it stands here
 * SCOPE    AnswerFeature, FEATURES, TRANSCRIPT_TURNS
 */
export type AnswerFeature = "ask" | "moxel" | "cue" | "brief";

/** All are asked about what is on the screen. "cue" and "brief" are the Notetaker's and run in its own lanes. */
export const FEATURES: ReadonlyMap<string, { readonly needsScreen: true }> = new Map(
  (["ask", "moxel", "cue", "brief"] satisfies AnswerFeature[]).map((name) => [
    name,
    { needsScreen: true },
  ]),
);

/** How much of the conversation under way a lane sends when it is given none by name. */
export const TRANSCRIPT_TURNS: Readonly<Record<AnswerFeature, number>> = {
  ask: 24,
  moxel: 12,
  cue: 12,
  brief: 16,
};
