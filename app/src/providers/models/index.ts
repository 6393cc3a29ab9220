/**
 * NAME     models: the model catalogue, routes and thinking settings
 * PURPOSE  The public exports of this folder.
 * SCOPE    the provider interface, the direct providers, the settings panels
 */
export { catalogue, currentModelId, MODELS, PROVIDERS, resolveModel } from "./catalogue.ts";
export { classifyAskIxo, classifyAsk } from "./classify-ask.ts";
export {
  anthropicAlwaysThinks,
  anthropicDisablesThinking,
  anthropicSupportsEffort,
  haikuThinkingOff,
  TEACH_EFFORT,
  UNNAMED_EFFORT,
} from "./postures.ts";
export {
  CLEANUP_FEATURES,
  featureRoute,
  routeEffort,
  routeModel,
  spokenLook,
  warnUnroutedFeature,
} from "./routes.ts";
