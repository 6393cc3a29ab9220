/**
 * NAME     video-options: reads the options of a video edit from the user's words
 * PURPOSE  Every spoken and typed edit, the Edit Studio and the plan card speak of the same options.
 */
export { captionLookChange, captionPasses, MOTION_LOOKS } from "./hints/captions.ts";
export { describeOptions, type Promised, textsSaid } from "./describe.ts";
export { EDITOR_LABELS, editorOfBundle, JOB_EDITORS, jobEditor } from "./editors.ts";
export { editorHas, PREMIERE_FEATURES } from "./features.ts";
export { hintsFromWords, type OptionFlags, saysCaptions } from "./hints/index.ts";
export { colourChange } from "./hints/picture.ts";
export { wordLanguages } from "./hints/languages-said.ts";
export { finalCutOnly, premiereLeavesOut, studioFinalCutAsks } from "./left-out.ts";
export { nativeAsks } from "./hints/native-asks.ts";
export { notCarried } from "./not-carried.ts";
export { OPTION_SETS } from "./option-sets.ts";
export { type PlanAsks, type PlanParams, planParams } from "./plan-params.ts";
export { resolveVideoOptions } from "./resolve.ts";
export { storyParamsFromWords } from "./story-params.ts";
export type { NotDone, VideoOptions } from "./types.ts";
export { unsupportedAsks } from "./hints/unsupported-asks.ts";
export { numberWord } from "./hints/words.ts";
