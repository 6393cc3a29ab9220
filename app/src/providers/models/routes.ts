/**
 * NAME     routes: which model and effort each feature runs on
 * PURPOSE  Hard reasoning goes to the deep model, latency-sensitive work to a fast one, mechanical
 *          work to the smallest.
 * SCOPE    routeModel, routeEffort, featureRoute, spokenLook, warnUnroutedFeature
 * NOTES    Only providers that reach the vendor directly are routed by model; the gateway has a
 *          copy of this table.
 */
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { createLog } from "#main/shared/log.ts";
import { isRecord } from "#main/shared/values.ts";
import type { Effort, ModelSettings } from "../types.ts";
import { HAIKU_5_5, OPUS_5, OPUS_5_5, SONNET_5, SONNET_5_5 } from "./catalogue.ts";
import { classifyAsk } from "./classify-ask.ts";
import { isOpus47Class, UNNAMED_EFFORT } from "./postures.ts";

const log = createLog("route");

export interface FeatureRoute {
  /** Null: the tier's model. */
  readonly model: string | null;
  /** Null means no effort, which is less than "low": setting any effort turns thinking on. */
  readonly effort: Effort | null;
}

const FEATURE_ROUTES: ReadonlyMap<string, FeatureRoute> = new Map<string, FeatureRoute>([
  ["meeting-qa", { model: SONNET_5, effort: "low" }],
  ["notes", { model: OPUS_5_5, effort: "medium" }],
  ["digest", { model: OPUS_5_5, effort: "low" }],
  ["brief", { model: SONNET_5, effort: "low" }],
  ["captions", { model: SONNET_5, effort: null }],
  ["roster", { model: OPUS_5_5, effort: "low" }],
  ["cue", { model: SONNET_5, effort: "low" }],
  ["commitments", { model: OPUS_5_5, effort: "low" }],
  ["dictation-edit", { model: SONNET_5, effort: null }],
  ["agent-plan", { model: OPUS_5_5, effort: "medium" }],
  ["agent-replan", { model: OPUS_5_5, effort: "medium" }],
  ["locate", { model: SONNET_5_5, effort: null }],
  ["intent", { model: HAIKU_5_5, effort: null }],
]);

/** The typed question's model. */
const ASK_MODEL = OPUS_5_5;
export const CLEANUP_FEATURES: ReadonlySet<string> = new Set(["cleanup", "transcript-cleanup"]);
const OWN_RULES = new Set(["moxel", "moxel-plan", "ask", ...CLEANUP_FEATURES]);
const DIRECT_PROVIDERS = new Set(["claude-code", "anthropic"]);

/** Intents whose answer is mainly a drawing. */
const DRAW_INTENTS = new Set(["teach", "teach-draw", "guide-draw"]);
const SPOKEN_LOOK_LANES = new Set(["point", "chat"]);
const SPOKEN_LOOK_DIRECTIVES = new Set(["point", "chat", "general"]);

export const featureRoute = (feature: string): FeatureRoute | undefined =>
  FEATURE_ROUTES.get(feature);

const isRoutedFeature = (feature: string): boolean =>
  FEATURE_ROUTES.has(feature) || OWN_RULES.has(feature);

export interface RoutedCall {
  feature: string;
  /** A gateway prompt, or plain prompt text. */
  prompt?: unknown;
  intent?: string | null | undefined;
  meterFeature?: string | null | undefined;
}

/** Undefined: the tier's model answers. */
export function routeModel(
  settings: Pick<ModelSettings, "models">,
  provider: string,
  { feature, prompt, intent, meterFeature }: RoutedCall,
): string | undefined {
  if (!DIRECT_PROVIDERS.has(provider)) return undefined;
  const routed = (): string | null | undefined => {
    if (CLEANUP_FEATURES.has(feature)) return HAIKU_5_5;
    if (feature === "moxel-plan") return OPUS_5_5;
    if (feature === "moxel") {
      const wantsBest = option(settings, "moxelForceFable") === true;
      if (wantsBest && DRAW_INTENTS.has(intent ?? "")) return OPUS_5_5;
      return spokenLook(prompt, { meterFeature }) ? SONNET_5_5 : SONNET_5;
    }
    if (feature !== "ask") return featureRoute(feature)?.model;
    if (option(settings, "askClassifier") === false) return null;
    return classifyAsk(prompt) === "fast" ? OPUS_5 : ASK_MODEL;
  };
  const model = routed();
  return (model === OPUS_5_5 ? deepModel() : model) ?? undefined;
}

/** The effort for a call that sets none. Undefined leaves the model's default. */
export function routeEffort(provider: string, feature: string, model: string): Effort | undefined {
  if (!DIRECT_PROVIDERS.has(provider)) return undefined;
  return featureRoute(feature)?.effort ?? (isOpus47Class(model) ? UNNAMED_EFFORT : undefined);
}

/** Routes a spoken turn about the screen to the fastest model with good vision. */
export function spokenLook(
  prompt: unknown,
  { meterFeature }: { meterFeature?: string | null | undefined } = {},
): boolean {
  if (!isRecord(prompt) || prompt["id"] !== "talk.turn") return false;
  const lane = meterFeature || "moxel";
  if (SPOKEN_LOOK_LANES.has(lane)) return true;
  const input = prompt["input"];
  const directive = isRecord(input) ? input["directive"] : null;
  return lane === "moxel" && typeof directive === "string" && SPOKEN_LOOK_DIRECTIVES.has(directive);
}

const warned = new Set<string>();

export function warnUnroutedFeature(feature: unknown): void {
  if (typeof feature !== "string" || !feature || isRoutedFeature(feature)) return;
  if (warned.has(feature) || isRealPackaged()) return;
  warned.add(feature);
  log.warn(
    `feature '${feature}' has no route: it runs on the tier model at the floor. Give it a FEATURE_ROUTES row (src/providers/models) or a routeModel branch.`,
  );
}

/** Options that a developer writes into the settings file beside the tiers' models. */
function option({ models }: Pick<ModelSettings, "models">, name: string): unknown {
  return new Map<string, unknown>(Object.entries(models)).get(name);
}

/** A development run can substitute another model for the deep one. */
function deepModel(): string {
  return (!isRealPackaged() && process.env["OTTERVALE_FABLE_SUB"]) || OPUS_5_5;
}
