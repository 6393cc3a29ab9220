/**
 * NAME     gateway-refusal: what a refused model call says to the user
 * PURPOSE  The run ends on the gateway's own sentence and the one action that helps.
 * SCOPE    gatewayRefusal, refusalReason, lostAt; pure
 */
import { GatewayError } from "#main/services/gateway/errors.ts";
import { isRecord } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import type { GatewayRefusalRecord } from "./types.ts";

const MESSAGE_MAX = 300;

/** Returns null for an error that is not the gateway's, or that no action of the user can mend. */
export function gatewayRefusal(error: unknown): GatewayRefusalRecord | null {
  const refusal = gatewayError(error);
  const action = refusal?.action;
  const message = cutText(refusal?.message.replace(/\s+/gu, " ").trim() ?? "", MESSAGE_MAX);
  if (!refusal || !action || message === "") return null;
  const { code, status, bucket, resetsAt, retryAfter, minClient } = refusal;
  return { message, action, code: code || null, status, bucket, resetsAt, retryAfter, minClient };
}

/** Reasons that the run's callers know by another word than the gateway's code. */
const REASONS: ReadonlyMap<string, string> = new Map([
  ["agent_run_budget_exhausted", "budget-exhausted"],
  ["feature_unavailable", "computer-use-paused"],
]);

/** Returns the word on which a run ends whose model call failed. */
export function refusalReason(error: unknown): string {
  const code = gatewayError(error)?.code;
  return code ? (REASONS.get(code) ?? code.replaceAll("_", "-")) : "model-failed";
}

/** Null if there was an answer. "connect": the request never left. */
export function lostAt(error: unknown): "connect" | "unknown" | null {
  const failure = gatewayError(error);
  return failure?.code === "network_error" ? (failure.stage ?? "unknown") : null;
}

/** A provider's error may wrap the gateway's. */
function gatewayError(error: unknown): GatewayError | null {
  const wrapped = isRecord(error) ? [error["gateway"], error["cause"]] : [];
  return [error, ...wrapped].find((one) => one instanceof GatewayError) ?? null;
}
