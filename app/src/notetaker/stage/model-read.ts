/**
 * NAME     model-read: has a model read a picture of the call
 * PURPOSE  The roster and the captions are read under the same conditions: one at a time, and with a deadline.
 * SCOPE    createModelRead, for watch.ts
 */
import type { ProviderHandle, UsageReport } from "#main/providers/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import { cueSessionPlan } from "../gates/cue-generation.ts";

/** Reading a dozen names takes a few seconds. */
const READ_TIMEOUT_MS = 20_000;

export interface ModelReadDeps {
  clock: Pick<Clock, "after">;
  provider: () => Pick<
    ProviderHandle,
    "provider" | "keyless" | "ready" | "supportsImages" | "stream"
  >;
  /** The recording's open session with the gateway. */
  sessionId: () => string | null;
}

interface Read {
  kind: "roster" | "captions";
  maxTokens: number;
  signal: AbortSignal;
  onUsage?: (provider: Pick<ProviderHandle, "keyless">) => (report: UsageReport) => void;
}

/** Returns null if no model can read pictures now. Otherwise the function rejects on a failure or a timeout. */
export function createModelRead(
  deps: ModelReadDeps,
  { kind, maxTokens, signal, onUsage }: Read,
): ((image: string) => Promise<string>) | null {
  const provider = deps.provider();
  const sessionId = deps.sessionId();
  const managed = provider.provider === "managed";
  if (!provider.ready || !provider.supportsImages) return null;
  if (cueSessionPlan({ managed, sessionId }) === "skip") return null;

  return async function read(image) {
    const deadline = new AbortController();
    const either = AbortSignal.any([signal, deadline.signal]);
    const cancel = deps.clock.after(READ_TIMEOUT_MS, () => deadline.abort());
    let reply = "";
    try {
      await provider.stream({
        prompt: { id: `notetaker.${kind}`, input: {} },
        image,
        feature: kind,
        maxTokens,
        sessionId,
        signal: either,
        onToken: (token) => void (reply += token),
        ...(onUsage && { onUsage: onUsage(provider) }),
      });
    } finally {
      cancel();
    }
    either.throwIfAborted(); // an aborted call may still resolve
    return reply;
  };
}
