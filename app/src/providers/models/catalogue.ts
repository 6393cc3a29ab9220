/**
 * NAME     catalogue: the providers, their models and what Settings offers of them
 * PURPOSE  Each model id is defined once, and a saved id that its vendor retired still works.
 * SCOPE    MODELS, PROVIDERS, catalogue, resolveModel, currentModelId, providerLabel
 */
import type { ModelCatalogue, ModelChoice } from "#bridge/types/models.ts";
import type { ModelSettings, Tier } from "../types.ts";

export const SONNET_5 = "claude-sonnet-5";
export const SONNET_5_5 = "claude-sonnet-5-5";
export const OPUS_4_7 = "claude-opus-4-7";
export const OPUS_5 = "claude-opus-5";
export const OPUS_5_5 = "claude-opus-5-5";
export const HAIKU_5_5 = "claude-haiku-5-5";
export const FABLE_5 = "claude-fable-5";

export interface ProviderRow {
  /** Also how the provider is named to the user. */
  label: string;
  fast: string;
  smart: string;
  /** It needs no key. */
  keyless: boolean;
  /** Its calls are billed to the operator, not to the user. */
  billsOperator: boolean;
}

export const MODELS: ReadonlyMap<string, Readonly<ProviderRow>> = new Map<string, ProviderRow>([
  [
    "managed",
    // The gateway picks the model; "auto" is a placeholder.
    { label: "Ottervale", fast: "auto", smart: "auto", keyless: false, billsOperator: true },
  ],
  [
    "claude-code",
    {
      label: "Claude Code",
      fast: OPUS_4_7,
      smart: OPUS_4_7,
      keyless: true,
      billsOperator: false,
    },
  ],
  [
    "anthropic",
    {
      label: "Anthropic",
      fast: OPUS_4_7,
      smart: OPUS_4_7,
      keyless: false,
      billsOperator: false,
    },
  ],
  [
    "openai",
    {
      label: "OpenAI",
      fast: "gpt-4.1-mini",
      smart: "gpt-4.1",
      keyless: false,
      billsOperator: false,
    },
  ],
  ["mock", { label: "Mock", fast: "mock", smart: "mock", keyless: true, billsOperator: false }],
]);

export const PROVIDERS: readonly string[] = [...MODELS.keys()];

const CLAUDE_CHOICES: readonly ModelChoice[] = [
  { id: HAIKU_5_5, label: "Haiku 5.5 (fastest)" },
  { id: OPUS_4_7, label: "Opus 4.7 (stable, recommended)" },
  { id: SONNET_5, label: "Sonnet 5 (balanced)" },
  { id: OPUS_5, label: "Opus 5 (currently unstable)" },
  { id: OPUS_5_5, label: "Opus 5.5 (deepest reasoning)" },
  { id: FABLE_5, label: "Fable 5" },
];

const CHOICES: ReadonlyMap<string, readonly ModelChoice[]> = new Map([
  ["claude-code", CLAUDE_CHOICES],
  ["anthropic", CLAUDE_CHOICES],
  [
    "openai",
    [
      { id: "gpt-4.1-mini", label: "GPT-4.1 mini (fastest)" },
      { id: "gpt-4.1", label: "GPT-4.1" },
    ],
  ],
  ["managed", [{ id: "auto", label: "Auto (recommended)" }]],
]);

/** Retired ids, as older builds saved them. */
const SUCCESSORS: ReadonlyMap<string, string> = new Map([
  ["claude-haiku-4-5", HAIKU_5_5],
  ["claude-sonnet-4-5", SONNET_5],
  ["claude-sonnet-4-6", SONNET_5],
  ["claude-opus-4-5", OPUS_4_7],
  ["claude-opus-4-6", OPUS_4_7],
]);

export function catalogue(): ModelCatalogue {
  const rows = [...MODELS].map(([provider, { fast, smart }]) => [
    provider,
    { choices: [...(CHOICES.get(provider) ?? [])], defaults: { fast, smart } },
  ]);
  return Object.fromEntries(rows);
}

export function currentModelId(id: string | undefined): string | undefined {
  return id ? (SUCCESSORS.get(id) ?? id) : undefined;
}

/** The model of a tier: the user's own choice, else the provider's. */
export function resolveModel(
  settings: Pick<ModelSettings, "models">,
  provider: string,
  tier: Tier,
): string | null {
  const own = new Map(Object.entries(settings.models)).get(provider);
  const chosen = typeof own === "object" ? currentModelId(own[tier]) : undefined;
  const row = MODELS.get(provider);
  return chosen ?? (row?.[tier] || row?.fast || null);
}

export function providerLabel(provider: string): string {
  return MODELS.get(provider)?.label ?? provider;
}
