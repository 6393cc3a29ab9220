/**
 * NAME     edit-spec: the one record of an edit's choices
 * PURPOSE  The Edit Studio, the user's words, the router model and presets all speak it.
 */
export { canonical, specHash } from "./canonical.ts";
export { defaultSpec, FIELDS, SPEC_VERSION } from "./fields.ts";
export { forAnotherRecording, RECORDING_PATHS, specFromOptions } from "./from-options.ts";
export { specFromWords, specOfRequest } from "./from-words.ts";
export { checkField } from "./field-checks.ts";
export { applyLayers, keepFixed, layerOf, setField } from "./layers.ts";
export { captionOverridesOf, optionsFromSpec } from "./to-options.ts";
export type { EditSpec, ScreenText } from "./types.ts";
export { validateSpec } from "./validate.ts";
