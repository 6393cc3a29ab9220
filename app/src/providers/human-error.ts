/**
 * NAME     human-error: converts a model failure into one sentence for the user
 * PURPOSE  Whatever a vendor, a tool or the network threw, the user reads what happened and what to
 *          do.
 * SCOPE    humanError, readFailure, looksLikeConnectionFailure; ModelError and abortError for the provider interface
 * NOTES    Rule order matters: a rejected "max_tokens" setting is not a size error; size errors
 *          often say "exceeded" but are not rate limits; a missing program is not a connection
 *          failure. Failover matches "couldn't reach" with a straight apostrophe.
 */
import { GatewayError } from "#main/services/gateway/errors.ts";
import { isRecord } from "#main/shared/values.ts";
import { providerLabel } from "./models/catalogue.ts";
import type { GatewayRefusal } from "./types.ts";

export interface Failure {
  /** The HTTP status. */
  status: number | null;
  /** A system error's code, or the gateway's. */
  code: string | null;
  message: string;
  /** All three fields in lower case, for the rules to search. */
  haystack: string;
}

/**
 * The error that `stream` rejects with. The message is for the user; the other fields are for retry
 * decisions.
 */
export class ModelError extends Error {
  override readonly name = "ModelError";
  readonly status?: number;
  readonly statusCode?: number;
  readonly code?: string;
  readonly gateway?: GatewayRefusal;

  constructor(cause: unknown, provider: string) {
    super(humanError(cause, provider), { cause });
    const { status, code } = readFailure(cause);
    if (status !== null) {
      this.status = status;
      this.statusCode = status;
    }
    if (code) this.code = code;
    if (cause instanceof GatewayError) this.gateway = refusalOf(cause);
  }
}

/** `cause`: the original error that the cancel produced. */
export function abortError(cause?: unknown): Error {
  const error = new DOMException("aborted", "AbortError");
  return cause === undefined ? error : Object.assign(error, { cause });
}

export function isAbort(error: unknown): boolean {
  return isRecord(error) && error["name"] === "AbortError";
}

interface Rule {
  applies: (failure: Failure, error: unknown) => boolean;
  sentence: (name: string, failure: Failure) => string;
}

const RULES: readonly Rule[] = [
  {
    applies: ({ status }) => status === 401 || status === 403,
    sentence: (name, { status }) =>
      `Your ${name} API key was rejected (${status}). Check the key in Settings.`,
  },
  {
    applies: says(/api[_ ]?key[_ ]?invalid|api key not valid|permission[ _]denied/),
    sentence: (name) => `That ${name} API key was rejected — check it in Settings.`,
  },
  {
    applies: says(/unsupported parameter|is not supported|unsupported value/),
    sentence: (name) =>
      `${name} rejected a request setting. If you changed the model in Settings, it may not support these options.`,
  },
  {
    applies: says(
      /context[ _]length|too[ _]many[ _]tokens|request[ _]too[ _]large|max_tokens|prompt is too long/,
    ),
    sentence: (name) =>
      `That request was too large for ${name}. Shorten the question, or trim the knowledge base in Settings.`,
  },
  {
    applies: (failure) =>
      failure.status === 429 ||
      says(
        /insufficient[ _]quota|rate[ _-]?limit|billing|quota (exceeded|reached)|exceeded your (current )?quota/,
      )(failure),
    sentence: (name) =>
      `${name} rate limit or quota hit. Wait a moment, check billing, or switch providers in Settings.`,
  },
  {
    applies: (failure) =>
      (failure.status ?? 0) >= 500 ||
      says(/overloaded|server had an error|internal server error/)(failure),
    sentence: (name) => `${name} is overloaded right now. Wait a moment and try again.`,
  },
  {
    applies: says(/\benoent\b/),
    sentence: () =>
      "Claude Code CLI not found. Install it, set its path in Settings, or switch to another provider.",
  },
  {
    applies: ({ code, haystack }, error) => looksLikeConnectionFailure(error, code, haystack),
    sentence: (name) =>
      `Couldn't reach ${name}. Check your connection, or that the host is allowed in Settings.`,
  },
];

export function humanError(error: unknown, provider: string): string {
  const said = isRecord(error) ? error["userMessage"] : null;
  if (typeof said === "string" && said) return said;
  const failure = readFailure(error);
  if (error instanceof GatewayError) return failure.message;
  const rule = RULES.find((it) => it.applies(failure, error));
  return rule ? rule.sentence(providerLabel(provider), failure) : failure.message;
}

export function readFailure(error: unknown): Failure {
  const fields = isRecord(error) ? error : {};
  const status = [fields["status"], fields["statusCode"]].find((it) => typeof it === "number");
  const code = typeof fields["code"] === "string" ? fields["code"] : null;
  const message = typeof fields["message"] === "string" ? fields["message"] : String(error);
  return {
    status: status ?? null,
    code,
    message,
    haystack: `${message} ${status || ""} ${code ?? ""}`.toLowerCase(),
  };
}

/** Also true for a host that the allow-list blocks. */
export function looksLikeConnectionFailure(
  error: unknown,
  code: string | null,
  haystack: string,
): boolean {
  if (code === "ECONNREFUSED" || code === "ENOTFOUND") return true;
  if (error instanceof Error && error.constructor.name.includes("APIConnectionError")) return true;
  return /fetch failed|connection error|network error|econnrefused|enotfound|not allowed to connect/.test(
    haystack,
  );
}

function says(pattern: RegExp): (failure: Failure) => boolean {
  return ({ haystack }) => pattern.test(haystack);
}

function refusalOf(error: GatewayError): GatewayRefusal {
  const { code, action, bucket, retryAfter, resetsAt, requestId, minClient } = error;
  const refusal = { code, action, bucket, retryAfter, resetsAt, requestId };
  return minClient ? { ...refusal, minClient } : refusal;
}
