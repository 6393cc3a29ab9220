/**
 * NAME     ask: one question to a model about a walkthrough
 * PURPOSE  a step's plan and a look for an element are cut off in time, and metered on the turn that wants them
 * SCOPE    createMoxelAsk; `services.moxelAsk`
 * NOTES    only prompts that the gateway writes. Rejects with "aborted", "provider-not-ready", or what the provider says
 */
import { abortError } from "#main/providers/human-error.ts";
import type { CreateProvider, ModelSettings } from "#main/providers/types.ts";
import type { Ask } from "#main/moxel/walkthrough/planner.ts";
import type { Clock } from "#main/shared/clock.ts";

interface Deps {
  /** As they stand. */
  settings: () => ModelSettings;
  createProvider: CreateProvider;
  /** The current talk turn. */
  talkTurnId: () => string | null;
  clock: Pick<Clock, "after">;
}

export function createMoxelAsk(deps: Deps): Ask {
  return async function _moxelAsk(request) {
    const { gatewayPrompt, imageDataUrl, feature = "moxel-plan", meterFeature, effort } = request;
    const { signal, timeoutMs, turnId } = request;
    if (signal?.aborted) throw new Error("aborted");
    const provider = deps.createProvider(deps.settings());
    if (!provider.ready) throw new Error("provider-not-ready");

    const cut = new AbortController();
    const end = (): void => cut.abort();
    signal?.addEventListener("abort", end, { once: true });
    const stopTimer = timeoutMs && timeoutMs > 0 ? deps.clock.after(timeoutMs, end) : () => {};
    let answer = "";
    try {
      await provider.stream({
        feature,
        ...(meterFeature && { meterFeature }),
        turnId: turnId || deps.talkTurnId(),
        prompt: gatewayPrompt,
        image: imageDataUrl ?? null,
        ...(effort && { effort }),
        signal: cut.signal,
        onToken(token) {
          answer += token;
        },
      });
    } finally {
      stopTimer();
      signal?.removeEventListener("abort", end);
    }
    // a provider that was cut off while it wrote resolves all the same
    if (cut.signal.aborted) throw abortError();
    return answer;
  };
}
