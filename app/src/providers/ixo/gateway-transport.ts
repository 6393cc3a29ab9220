/**
 * NAME     gateway-transport: sends decision requests to the router model through the gateway
 * PURPOSE  After a refusal or an outage, requests are skipped until the gateway has had time to
 *          recover.
 * SCOPE    createGatewayTransport for the router-model client; managedParkMs, the pure rule
 */
import { GatewayError } from "#main/services/gateway/errors.ts";
import { DECISION_ROUTE, type DecisionRequest } from "#main/services/gateway/wire.ts";
import type { Clock } from "#main/shared/clock.ts";
import { isRecord } from "#main/shared/values.ts";
import { abortError, isAbort, readFailure } from "../human-error.ts";
import type { ModelAccount } from "../types.ts";
import { type Answers, type DecisionState, IxoError, type Questions } from "./questions.ts";

const ROUTE_MISSING_MS = 10 * 60_000;
const REFUSED_MS = 60_000;
const RATE_LIMIT_MS = 15_000;
const RATE_LIMIT_MIN_MS = 1_000;
const RATE_LIMIT_MAX_MS = 5 * 60_000;
/** A timeout shorter than this is no evidence that the gateway is unreachable. */
const UNREACHABLE_MIN_TIMEOUT_MS = 1_000;
const UNREACHABLE_STRIKES = 3;
const UNREACHABLE_MS = 30_000;

export interface Decision {
  model: string;
  answers: Answers;
  usage: unknown;
}

export interface DecisionAttempt {
  state: DecisionState;
  questions: Questions;
  turnId?: string | null | undefined;
  runId?: string | null | undefined;
  /** Fires on the caller's cancel and at the time limit. */
  signal: AbortSignal;
  callerSignal?: AbortSignal | undefined;
  timeoutMs: number;
}

export interface GatewayTransport {
  isParked(): boolean;
  decideManaged(attempt: DecisionAttempt): Promise<Decision>;
}

export function createGatewayTransport({
  gateway,
  clock,
}: {
  gateway: ModelAccount["gateway"];
  clock: Pick<Clock, "monotonic">;
}): GatewayTransport {
  let parkedUntil = 0;
  let unreachable = 0;

  const park = (ms: number): void => {
    parkedUntil = clock.monotonic() + ms;
  };

  function noteUnreachable(): void {
    unreachable += 1;
    if (unreachable >= UNREACHABLE_STRIKES) park(UNREACHABLE_MS);
  }

  function noteFailure(error: unknown): IxoError {
    const refusal = error instanceof GatewayError && error.status !== 0 ? error : null;
    if (refusal) {
      unreachable = 0;
      const ms = managedParkMs(refusal.status, refusal.code, refusal.retryAfter);
      if (ms) park(ms);
    } else noteUnreachable();
    const { status, code } = readFailure(error);
    return new IxoError(
      `The Ottervale gateway refused the decision (${code || status || "failed"}).`,
      status || undefined,
    );
  }

  return {
    isParked: () => clock.monotonic() < parkedUntil,

    async decideManaged({ state, questions, turnId, runId, signal, callerSignal, timeoutMs }) {
      const client = gateway();
      if (!client) throw new IxoError("The Ottervale gateway is not available.", 401);
      const body = ({ requestId }: { requestId: string }): DecisionRequest => ({
        request_id: requestId,
        ...(turnId && { turn_id: turnId }),
        ...(runId && { run_id: runId }),
        state,
        questions,
      });
      let reply: unknown;
      try {
        reply = await client.post(DECISION_ROUTE, body, { signal });
      } catch (error) {
        if (!isAbort(error) && !signal.aborted) throw noteFailure(error);
        if (!callerSignal?.aborted && timeoutMs >= UNREACHABLE_MIN_TIMEOUT_MS) noteUnreachable();
        throw isAbort(error) ? error : abortError();
      }
      unreachable = 0;
      if (!isRecord(reply)) {
        throw new IxoError("The Ottervale gateway returned no decision.", 502);
      }
      const { model, answers, usage } = reply;
      return {
        model: typeof model === "string" ? model : "",
        answers: isRecord(answers) ? answers : {},
        usage,
      };
    },
  };
}

/** How long to stop calling the gateway after a refusal; 0 for no pause. */
export function managedParkMs(status: number, code: string, retryAfter: number | null): number {
  if (status === 405 || (status === 404 && code === "http_404")) return ROUTE_MISSING_MS;
  if (status === 401 || status === 402 || status === 403) return REFUSED_MS;
  if (status === 429) {
    const asked = retryAfter !== null && retryAfter > 0 && Number.isFinite(retryAfter);
    const ms = asked ? retryAfter * 1000 : RATE_LIMIT_MS;
    return Math.min(Math.max(ms, RATE_LIMIT_MIN_MS), RATE_LIMIT_MAX_MS);
  }
  return status >= 500 && status <= 599 ? REFUSED_MS : 0;
}
