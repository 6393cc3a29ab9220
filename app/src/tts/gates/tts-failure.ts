/**
 * NAME     tts-failure: decides what happens when speech synthesis fails
 * PURPOSE  The system voice is a fallback for outages only. A limit is reported once, and an
 *          interrupted line is dropped.
 * SCOPE    ttsFailureRoute, createTtsRefusalGate, gatewayFailure
 */
import { isRecord, toText } from "#main/shared/values.ts";

/** "native": use the system voice. "refuse": show the gateway's message. "drop": do nothing. */
export type FailureRoute = "native" | "refuse" | "drop";

/** No response, or the speech vendor is down. */
export const OUTAGE_CODES: ReadonlySet<string> = new Set([
  "network_error",
  "upstream_unavailable",
  "provider_outage",
  "internal",
]);
/** Not outages, whatever their status: falling back would only bypass the limit. */
export const BUSY_CODES: ReadonlySet<string> = new Set(["upstream_busy", "free_capacity"]);
/** Statuses that need the user to act on the account or to wait. */
export const REFUSE_STATUSES: ReadonlySet<number> = new Set([401, 402, 403, 426, 429]);

export interface GatewayFailure {
  code: string;
  /** 0 means a network failure. */
  status: number | null;
}

/**
 * Extracts the gateway response from an error, whether direct, wrapped by a provider or set as its
 * cause.
 */
export function gatewayFailure(error: unknown): GatewayFailure | null {
  const own = answerOf(error);
  if (own || !isRecord(error)) return own;
  const { gateway, cause, status } = error;
  const from = answerOf(cause);
  if (isRecord(gateway)) {
    const { code } = gateway;
    return {
      code: typeof code === "string" ? code : "",
      status: typeof status === "number" ? status : (from?.status ?? null),
    };
  }
  return from;
}

function answerOf(error: unknown): GatewayFailure | null {
  if (!isRecord(error) || error["name"] !== "GatewayError") return null;
  const { code, status } = error;
  return { code: toText(code), status: typeof status === "number" ? status : null };
}

export function ttsFailureRoute(error: unknown): FailureRoute {
  if (isRecord(error) && error["name"] === "AbortError") return "drop";
  const answer = gatewayFailure(error);
  if (!answer) return "native";
  const { code, status } = answer;
  if (status === 0 || OUTAGE_CODES.has(code)) return "native";
  if (BUSY_CODES.has(code)) return "refuse";
  if (code === "upstream_error" || status === null) return "drop";
  if (status >= 500) return "native";
  return REFUSE_STATUSES.has(status) ? "refuse" : "drop";
}

export interface TtsRefusalGate {
  /**
   * Returns the message to show, at most once per interval for each kind of refusal; otherwise
   * null.
   */
  take(error: unknown): string | null;
}

export function createTtsRefusalGate({
  windowMs = 30_000,
  now,
}: {
  windowMs?: number;
  now: () => number;
}): TtsRefusalGate {
  const toldAt = new Map<string, number>();
  return {
    take(error) {
      const { message, status } = isRecord(error) ? error : {};
      if (typeof message !== "string" || !message) return null;
      const answer = gatewayFailure(error);
      const key = answer?.code || toText(answer ? answer.status : status);
      const last = toldAt.get(key);
      if (last !== undefined && now() - last < windowMs) return null;
      toldAt.set(key, now());
      return message;
    },
  };
}
