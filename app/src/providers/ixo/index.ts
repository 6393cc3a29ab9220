/**
 * NAME     ixo: the router model, which answers bounded questions about a short state
 * PURPOSE  a routing hint comes within its caller's budget or not at all, and never as a failure
 * SCOPE    createRouterModel; the one instance is `services.routerModel`
 * NOTES    a caller asks `isEnabled` first, cleans the words with `sanitizeDecisionText`, wraps the call in `settleWithin`
 *          and reads the answer with `pickConfident` or `prob`
 */
import { isRealPackaged } from "#main/shared/build-policy.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { ModelAccount } from "../types.ts";
import { createGatewayTransport, type Decision } from "./gateway-transport.ts";
import {
  type DecisionState,
  type Questions,
  validateQuestions,
  validateState,
} from "./questions.ts";

export { type Decision, managedParkMs } from "./gateway-transport.ts";
export * from "./questions.ts";

/** Signing in or out is seen after this long. */
const STATUS_MEMO_MS = 2_000;
const TIMEOUT_MS = 5_000;

export interface DecideParams {
  state: DecisionState;
  questions: Questions;
  signal?: AbortSignal | undefined;
  /** What the decision serves, and is metered on. */
  turnId?: string | null | undefined;
  runId?: string | null | undefined;
  /** Of one attempt. */
  timeoutMs?: number;
  maxAttempts?: number;
}

export interface RouterModel {
  /** A decision may be asked now. */
  isEnabled(): boolean;
  /** An installed build keeps its own rules for the talk lane and for how a run drives an app: nothing is asked. */
  skipsRoutingLanes(): boolean;
  /** Null on any failure, refusal, time-out or cancel. */
  decideSafe(params: DecideParams): Promise<Decision | null>;
  managedStatus(): { signedIn: boolean; identity: string };
}

export interface RouterModelDeps {
  account: ModelAccount;
  clock: Pick<Clock, "monotonic" | "after">;
}

export function createRouterModel({ account, clock }: RouterModelDeps): RouterModel {
  const transport = createGatewayTransport({ gateway: () => account.gateway(), clock });
  let memo: { status: ReturnType<RouterModel["managedStatus"]>; readAt: number } | null = null;

  function managedStatus(): ReturnType<RouterModel["managedStatus"]> {
    const now = clock.monotonic();
    if (!memo || now - memo.readAt >= STATUS_MEMO_MS) {
      memo = { status: readStatus(account), readAt: now };
    }
    return memo.status;
  }

  async function attempt(params: DecideParams): Promise<Decision | null> {
    const { signal: callerSignal, timeoutMs = TIMEOUT_MS } = params;
    const ending = new AbortController();
    const end = (): void => ending.abort();
    const stop = clock.after(timeoutMs, end);
    callerSignal?.addEventListener("abort", end, { once: true });
    try {
      return await transport.decideManaged({
        ...params,
        callerSignal,
        timeoutMs,
        signal: ending.signal,
      });
    } catch {
      return null; // the transport has noted what it means for the next call
    } finally {
      stop();
      callerSignal?.removeEventListener("abort", end);
    }
  }

  return {
    isEnabled: () => managedStatus().signedIn && !transport.isParked(),
    skipsRoutingLanes: () => isRealPackaged(),
    managedStatus,
    async decideSafe(params) {
      try {
        validateState(params.state);
        validateQuestions(params.questions);
      } catch {
        return null;
      }
      for (let left = params.maxAttempts ?? 1; left > 0; left -= 1) {
        if (params.signal?.aborted || transport.isParked()) return null;
        const decision = await attempt(params);
        if (decision) return decision;
      }
      return null;
    },
  };
}

function readStatus(account: ModelAccount): { signedIn: boolean; identity: string } {
  try {
    const { signedIn, email } = account.status();
    return { signedIn: signedIn === true, identity: signedIn === true ? (email ?? "") : "" };
  } catch {
    return { signedIn: false, identity: "" };
  }
}
