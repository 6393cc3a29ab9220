/**
 * NAME     user-luts: the user's own LUTs, and the folder of those that a film's colour plan makes
 */
export { type CubeFile, MAX_LUT_BYTES, readLutLattice } from "./cube-file.ts";
export * from "./registry.ts";
export { STORY_LUT_SIZE, type StoryCube, writeStoryLuts } from "./story-cubes.ts";
