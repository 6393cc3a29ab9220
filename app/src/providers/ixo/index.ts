/**
 * NAME     ixo: the router model, which answers bounded questions about a short state
 * PURPOSE  A routing hint comes within its caller's budget or not at all, and never as a failure.
 * SCOPE    createRouterModel; the one instance is `core.models.routerModel`
 * NOTES    Usage: check `isEnabled`, clean the text with `sanitizeDecisionText`, wrap the call in
 *          `settleWithin`, and read the result with `pickConfident` or `prob`.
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

/** How long the sign-in status is cached. */
const STATUS_MEMO_MS = 2_000;
const TIMEOUT_MS = 5_000;

export interface DecideParams {
  state: DecisionState;
  questions: Questions;
  signal?: AbortSignal | undefined;
  /** The turn that the decision is metered on. */
  turnId?: string | null | undefined;
  runId?: string | null | undefined;
  /** Per attempt. */
  timeoutMs?: number;
  maxAttempts?: number;
}

export interface RouterModel {
  /** Whether a decision can be requested now. */
  isEnabled(): boolean;
  /**
   * True in a packaged build, which picks the talk lane and a run's way of driving an app by local
   * rules.
   */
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
      return null; // the transport has already recorded the failure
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
