/**
 * NAME     provider-failover: retries a failed call with another vendor
 * PURPOSE  In a development run, a transient failure is retried as long as no output was shown.
 * SCOPE    withFailover, isRecoverable, buildFailoverChain
 * NOTES    Never applies to the gateway, which switches vendors itself.
 */
import type { CreateProvider, ModelSettings, ProviderHandle, StreamParams } from "./types.ts";
import { isAbort, readFailure } from "./human-error.ts";

/** The only valid fallbacks. Older builds stored other names in the chain. */
const FALLBACK_PROVIDERS = ["anthropic", "openai"] as const;
type Fallback = (typeof FALLBACK_PROVIDERS)[number];
const DEFAULT_CHAIN: readonly string[] = FALLBACK_PROVIDERS;

/** For failures without a status, including the provider interface's own messages. */
const RECOVERABLE_PATTERNS =
  /rate[ _-]?limit|insufficient[ _]quota|overloaded|server had an error|internal server error|couldn't reach|fetch failed|connection error|network error|econnrefused|enotfound|billing|quota exceeded|quota reached/i;

export function withFailover(
  createProvider: CreateProvider,
  settings: ModelSettings,
  { packaged = false }: { packaged?: boolean } = {},
): ProviderHandle {
  const primary = createProvider(settings);
  const isGateway = settings.provider === "managed" || primary.provider === "managed";
  if (packaged || isGateway) return primary;
  const standbys = buildFailoverChain(settings.provider, settings).flatMap((provider) => {
    try {
      const handle = createProvider({ ...settings, provider });
      return handle.ready ? [handle] : [];
    } catch {
      return [];
    }
  });
  return { ...primary, stream: (params) => streamFirst([primary, ...standbys], params) };
}

async function streamFirst(
  providers: readonly ProviderHandle[],
  params: StreamParams,
): Promise<string> {
  let shown = false;
  const call: StreamParams = {
    ...params,
    onToken(text) {
      shown = true;
      params.onToken?.(text);
    },
  };
  let first: unknown;
  for (const [index, provider] of providers.entries()) {
    try {
      return await provider.stream(call);
    } catch (error) {
      // A second answer after half a first one would be worse than the failure.
      if (isAbort(error) || shown) throw error;
      if (index === 0) {
        if (!isRecoverable(error)) throw error;
        first = error;
      }
    }
  }
  throw first; // report the error of the provider that the user chose
}

export function buildFailoverChain(
  primary: string,
  { failoverChain }: Pick<ModelSettings, "failoverChain">,
): Fallback[] {
  const chain = Array.isArray(failoverChain) ? failoverChain : DEFAULT_CHAIN;
  return chain.flatMap((name) =>
    name === primary ? [] : FALLBACK_PROVIDERS.filter((it) => it === name),
  );
}

export function isRecoverable(error: unknown): boolean {
  if (!error) return false;
  const { status, message } = readFailure(error);
  return status === 429 || (status ?? 0) >= 500 || RECOVERABLE_PATTERNS.test(message);
}
