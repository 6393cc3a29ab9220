/**
 * NAME     models: every fact about which model answers what
 * PURPOSE  the one door to the catalogue, the routes and the models' postures
 * SCOPE    the provider interface, the direct providers, the settings panels
 */
export {
  catalogue,
  currentModelId,
  MODELS,
  providerLabel,
  PROVIDERS,
  resolveModel,
} from "./catalogue.ts";
export { _classifyAskIxo, classifyAsk } from "./classify-ask.ts";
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
  isRoutedFeature,
  routeEffort,
  routeModel,
  spokenLook,
  warnUnroutedFeature,
} from "./routes.ts";
