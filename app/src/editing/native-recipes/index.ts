/**
 * NAME     native-recipes: Final Cut Pro's own features on an edit that was imported there
 * PURPOSE  The plan card names each one that was asked for, and says why one won't run.
 * SCOPE    Pure. The Operator runs a plan after its own card was approved.
 */
export * from "./asked.ts";
export * from "./compile.ts";
export * from "./offerable.ts";
export { type SoundRoute, studioSoundRoute } from "./studio-sound.ts";
export { RECIPES, whySaid } from "./table.ts";
