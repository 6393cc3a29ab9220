/**
 * NAME     providers: the single entry point for language model calls
 * PURPOSE  A caller gives its feature and prompt. The provider, model and effort are chosen here.
 * SCOPE    createProviders, called once; it returns `createProvider`, which is called for every
 *          call or turn
 * NOTES    A packaged build reaches models only through the gateway and reads no API key.
 */
import type { GuardedFetch } from "#main/services/security/guarded-fetch.ts";
import { attempt } from "#main/shared/errors.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { streamAnthropic } from "./anthropic.ts";
import type { ScreenControl } from "./computer-use/index.ts";
import { assembleForDev, type DevPromptsLoader } from "./dev-assembly.ts";
import { abortError, isAbort, ModelError } from "./human-error.ts";
import { type OnWake, streamManaged } from "./managed.ts";
import { streamMock } from "./mock.ts";
import {
  anthropicDisablesThinking,
  MODELS,
  resolveModel,
  routeEffort,
  routeModel,
  TEACH_EFFORT,
  warnUnroutedFeature,
} from "./models/index.ts";
import type {
  ComputerUse,
  CreateProvider,
  ModelAccount,
  ModelSettings,
  ProviderCall,
  ProviderHandle,
  Streamer,
  StreamParams,
  SystemSegment,
  Tier,
} from "./types.ts";

export { humanError } from "./human-error.ts";
export type * from "./types.ts";

/** A provider that is not listed here is never ready. */
const STREAMERS: ReadonlyMap<string, Streamer> = new Map<string, Streamer>([
  ["mock", streamMock],
  ["anthropic", streamAnthropic],
]);
const VISION_PROVIDERS = new Set(["managed", "anthropic", "claude-code"]);
const OUTPUT_BUDGET: Readonly<Record<Tier, number>> = { fast: 4096, smart: 4096 };
/** Questions about what is on the screen may be looked up on the web. */
const WEB_SEARCH_FEATURES = new Set(["ask", "moxel"]);

export interface TurnRoute {
  model: string;
  effort: string | undefined;
  webSearch: boolean;
}

/** Serves the provider "claude-code", with child processes that can be prewarmed. */
export interface CodingTool {
  stream: Streamer;
  prewarmOneShot: (child: ToolChild & { system: readonly SystemSegment[] }) => boolean;
  warmUp: (child: ToolChild & { sessionSystem: string }) => boolean;
}
type ToolChild = TurnRoute & { cliPath: string | undefined };

export interface ProvidersDeps {
  account: ModelAccount;
  fetch: GuardedFetch;
  env?: Readonly<Record<string, string | undefined>>;
  streamers?: ReadonlyMap<string, Streamer>;
  devPromptsLoader?: DevPromptsLoader;
  /** Undefined while there is none. */
  codingTool?: () => CodingTool | undefined;
  screenControl?: ScreenControl;
  onWake?: OnWake;
  /** Logs each call's route in a development run. */
  log?: (line: string) => void;
}

export function createProviders(deps: ProvidersDeps): CreateProvider {
  const { account, fetch, env = process.env, screenControl } = deps;
  const managed: Streamer = (call) => streamManaged(call, undefined, deps.onWake);
  const { streamers = new Map([...STREAMERS, ["managed", managed]]) } = deps;

  return function createProvider(settings: ModelSettings): ProviderHandle {
    const packaged = isRealPackaged();
    const provider = chooseProvider(settings, packaged, env);
    const row = MODELS.get(provider);
    const codingTool = provider === "claude-code" ? deps.codingTool?.() : undefined;
    const streamer = codingTool?.stream ?? streamers.get(provider);
    const tier: Tier = settings.smart ? "smart" : "fast";
    const model = resolveModel(settings, provider, tier);
    const isKeyed = !packaged && provider !== "managed";
    const apiKey = (isKeyed && new Map(Object.entries(settings.apiKeys)).get(provider)) || "";
    const keyless = row?.keyless ?? false;
    const canCall =
      provider === "managed" ? account.status().signedIn === true : keyless || !!apiKey;
    const ready = canCall && !!model && !!streamer;
    const cliPath = settings.claudeCliPath || undefined;
    const computerUse: ComputerUse = screenControl?.availability(provider, settings) ?? {
      available: false,
      reason: "provider-unsupported",
    };

    /** Shared by a call and its prewarm, so that the call can reuse the prewarmed child. */
    function routeTurn(params: StreamParams): TurnRoute {
      const { feature = "", intent, prompt, meterFeature } = params;
      const routed =
        routeModel(settings, provider, { feature, prompt, intent, meterFeature }) ?? model ?? "";
      const named = params.effort || routeEffort(provider, feature, routed);
      // An unplanned lesson never runs with its thinking switched off.
      const needsThought = provider === "managed" || anthropicDisablesThinking(routed);
      const effort = named || (intent === "teach" && needsThought ? TEACH_EFFORT : undefined);
      const mayLookUp = settings.webSearch && WEB_SEARCH_FEATURES.has(feature);
      return { model: routed, effort, webSearch: params.webSearch !== false && mayLookUp };
    }

    async function stream(params: StreamParams): Promise<string> {
      if (!streamer) throw new Error(`Unknown provider: ${provider}`);
      const call = await withAssembledPrompt(params);
      try {
        return await streamer(complete(call));
      } catch (error) {
        if (isAbort(error) || params.signal?.aborted) throw abortError();
        throw new ModelError(error, provider);
      }
    }

    /** Assembles a named prompt locally, for every provider except the gateway. */
    async function withAssembledPrompt(params: StreamParams): Promise<StreamParams> {
      const { prompt, messages } = params;
      if (!prompt || messages || provider === "managed" || provider === "mock") return params;
      return { ...params, ...(await assembleForDev({ ...params, prompt }, deps.devPromptsLoader)) };
    }

    function complete({ system, ...params }: StreamParams): ProviderCall {
      const route = routeTurn(params);
      if (!packaged && deps.log) logRoute(params, route, deps.log);
      return {
        ...params,
        system: segmentsOf(system),
        ...(route.effort && { effort: route.effort }),
        model: route.model,
        webSearch: route.webSearch,
        maxTokens: params.maxTokens ?? OUTPUT_BUDGET[tier],
        apiKey,
        tier,
        ...(cliPath && { cliPath }),
        fetch,
        gateway: () => account.gateway(),
      };
    }

    function logRoute(
      { feature, intent }: StreamParams,
      { model: routed, effort }: TurnRoute,
      log: (line: string) => void,
    ): void {
      if (provider !== "managed" && provider !== "mock") warnUnroutedFeature(feature);
      log(
        `[route] feature=${feature || "-"} intent=${intent || "-"} provider=${provider} model=${routed || "-"} effort=${effort || "-"}`,
      );
    }

    const tool = ready ? codingTool : undefined;

    /** Returns false when the prompt cannot be assembled. Otherwise starts the child once it is. */
    function afterAssembly(
      params: StreamParams,
      start: (params: StreamParams) => boolean,
    ): boolean {
      const { prompt } = params;
      if (!prompt || !deps.devPromptsLoader) return false;
      assembleForDev({ ...params, prompt }, deps.devPromptsLoader)
        .then(({ system, sessionSystem }) =>
          start({ ...params, system, ...(sessionSystem && { sessionSystem }) }),
        )
        .catch(() => {}); // the call itself starts cold
      return true;
    }

    function prewarm(params: StreamParams): boolean {
      if (!tool) return false;
      if (params.prompt && !params.system) return afterAssembly(params, prewarm);
      const system = segmentsOf(params.system);
      return attempt(() => tool.prewarmOneShot({ ...routeTurn(params), cliPath, system })) ?? false;
    }

    function warmSession(params: StreamParams): boolean {
      if (!tool) return false;
      const { sessionSystem, prompt, ...rest } = params;
      if (sessionSystem) {
        return (
          attempt(() => tool.warmUp({ ...routeTurn(params), cliPath, sessionSystem })) ?? false
        );
      }
      if (!prompt) return false;
      return afterAssembly({ ...rest, prompt }, (it) => !!it.sessionSystem && warmSession(it));
    }

    return {
      provider,
      model,
      keyless,
      ready,
      billsOperator: row?.billsOperator ?? false,
      supportsImages: VISION_PROVIDERS.has(provider),
      computerUse,
      async computerStep(params = {}) {
        if (!screenControl) throw new Error("This build has no screen control.");
        const gateway = () => account.gateway();
        return screenControl.step(params, { computerUse, gateway, apiKey, fetch });
      },
      prewarm,
      warmSession,
      stream,
    };
  };
}

function chooseProvider(
  settings: ModelSettings,
  packaged: boolean,
  env: NonNullable<ProvidersDeps["env"]>,
): string {
  if (packaged) return "managed";
  return env["QRX_MOCK_PROVIDER"] ? "mock" : settings.provider;
}

function segmentsOf(system: StreamParams["system"]): readonly SystemSegment[] {
  if (typeof system !== "string") return system ?? [];
  const text = system.trim();
  return text ? [{ text, cacheable: true }] : [];
}
