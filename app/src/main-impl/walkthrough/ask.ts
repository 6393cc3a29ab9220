/**
 * NAME     ask: sends one walkthrough request to a model
 * PURPOSE  Step planning and element lookups get a timeout, and are metered on the turn that needs them.
 * SCOPE    createMoxelAsk, reached as `walkthrough.moxelAsk`; noteRefusals, for the planner.
 * NOTES    Takes only gateway prompts. Rejects with "aborted", "provider-not-ready", or the provider's error.
 */
import { abortError } from "#main/providers/human-error.ts";
import type { CreateProvider, ModelSettings } from "#main/providers/types.ts";
import type { Ask } from "#main/moxel/walkthrough/planner.ts";
import type { Clock } from "#main/shared/clock.ts";
import { errorPayload } from "#main/answer/refusal-payload.ts";
import { reportRefusal } from "../answer/failure-telling.ts";

interface Deps {
  /** The current settings. */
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
    // A provider that is aborted in mid-stream still resolves.
    if (cut.signal.aborted) throw abortError();
    return answer;
  };
}

/** The planner gives only a text of its failures. `tellRefusal` tells the last one if the user has to act on it. */
export function noteRefusals(
  ask: Ask,
  surfaces: Parameters<typeof reportRefusal>[1],
): { ask: Ask; tellRefusal: () => boolean } {
  let failure: unknown = null;
  return {
    async ask(request) {
      failure = null;
      return ask(request).catch((error: unknown) => {
        failure = error;
        throw error;
      });
    },
    tellRefusal() {
      const { action } = errorPayload(failure);
      if (!action || action === "retry") return false;
      reportRefusal(failure, surfaces);
      return true;
    },
  };
}
