/**
 * NAME     errors: the typed error for every failed gateway call
 * PURPOSE  Callers read one code and offer one action, whatever the cause.
 * SCOPE    GatewayError, unreachable and fromResponse (for the client), refusalFor (for heartbeats), isTransient,
 *          actionFor, userMessage.
 * NOTES    Invalid details become null, because they are shown to users and stored.
 */
import { errorCode, errorMessage } from "#main/shared/errors.ts";
import { isRecord } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { ACTIONS, EXHAUSTED, REFUSALS, SIGN_IN, type RefusalAction } from "./refusal-tables.ts";
import { isRegionHeld, noteRegionHeld, REGION_HELD_CODE, REGION_HELD_TEXT } from "./region.ts";

export { ACTIONS, EXHAUSTED, REFUSALS, SIGN_IN, type RefusalAction };

const PROBLEMS_MAX = 20;
const PROBLEM_MAX_LENGTH = 300;
const CLIENT_VERSION = /^\d+\.\d+\.\d+$/;
const REASON = /^[a-z][a-z0-9_]{0,39}$/;

/** Unvalidated; the constructor checks each field. */
export interface GatewayErrorFields {
  bucket?: unknown;
  retryAfter?: unknown;
  resetsAt?: unknown;
  requestId?: unknown;
  runId?: unknown;
  extendBy?: unknown;
  minClient?: unknown;
  problems?: unknown;
  cap?: unknown;
  reason?: unknown;
}

export class GatewayError extends Error {
  override readonly name = "GatewayError";
  /** 0 when there was no response. */
  readonly status: number;
  readonly statusCode: number;
  readonly code: string;
  readonly bucket: string | null;
  /** Seconds. */
  readonly retryAfter: number | null;
  readonly resetsAt: string | null;
  readonly requestId: string | null;
  readonly runId: string | null;
  readonly extendBy: number | null;
  readonly minClient: string | null;
  readonly problems: string[] | null;
  readonly cap: "cost" | null;
  readonly reason: string | null;
  /** Only on `network_error`. "connect" means that the request was not sent, so a retry cannot be billed twice. */
  stage?: "connect" | "unknown";

  constructor(status: number, code: string, message = "", fields: GatewayErrorFields = {}) {
    super(message || code);
    this.status = status;
    this.statusCode = status;
    this.code = code;
    this.bucket = textOrNull(fields.bucket);
    this.retryAfter = finiteOrNull(fields.retryAfter);
    this.resetsAt = textOrNull(fields.resetsAt);
    this.requestId = textOrNull(fields.requestId);
    this.runId = textOrNull(fields.runId);
    this.extendBy = finiteOrNull(fields.extendBy);
    this.minClient = matchOrNull(fields.minClient, CLIENT_VERSION);
    this.problems = Array.isArray(fields.problems)
      ? fields.problems.slice(0, PROBLEMS_MAX).map((it) => cutText(String(it), PROBLEM_MAX_LENGTH))
      : null;
    this.cap = fields.cap === "cost" ? "cost" : null;
    this.reason = matchOrNull(fields.reason, REASON);
  }

  get action(): RefusalAction | null {
    return actionFor(this);
  }
}

/** The error for a request that got no response. */
export function unreachable(about: Pick<GatewayError, "stage" | "cause"> = {}): GatewayError {
  const failure = new GatewayError(0, "network_error", "The service could not be reached.");
  return Object.assign(failure, about);
}

/** Builds the error for a refused response. An empty body still yields a code and a message. */
export async function fromResponse(answer: Response): Promise<GatewayError> {
  const body = await readRecord(answer);
  const field = (name: string): unknown => body.get(name);
  const { status } = answer;
  const named = field("error");
  const code =
    typeof named === "string" ? named : status === 451 ? REGION_HELD_CODE : `http_${status}`;
  const held = isRegionHeld({ status, code });
  const said = field("message");
  const message = typeof said === "string" ? said : `The service answered ${status}.`;
  const error = new GatewayError(status, code, held ? REGION_HELD_TEXT : message, {
    bucket: field("bucket"),
    retryAfter: toFinite(field("retry_after")) ?? retryAfterHeader(answer),
    resetsAt: field("resets_at"),
    requestId: textOrNull(field("request_id")) ?? answer.headers.get("x-request-id"),
    runId: field("run_id"),
    extendBy: field("extend_by"),
    minClient: field("min_client"),
    problems: field("problems"),
    cap: field("cap"),
    reason: field("reason"),
  });
  if (held) noteRegionHeld(error);
  return error;
}

/** Returns the error for a heartbeat's refusal code, or null for "closed" and "expired", which need no user action. */
export function refusalFor(code: unknown): GatewayError | null {
  const number = String(code);
  if (!/^OT\d{3}$/.test(number)) return null;
  const refusal = REFUSALS.get(number);
  if (refusal) return new GatewayError(refusal.status, refusal.code, refusal.message);
  return new GatewayError(500, "internal", "Something went wrong. Try again in a moment.");
}

/** Returns the error's sentence. Without a network, adds what the user can do. */
export function userMessage(error: unknown, code = errorCode(error)): string {
  const message = errorMessage(error);
  return code === "network_error" ? `${message} Check your connection, then try again.` : message;
}

/** True if the failure may be temporary. */
export function isTransient(error: unknown): boolean {
  if (typeof error !== "object" || error === null || !("status" in error)) return false;
  const status = toFinite(error.status);
  return status !== null && (status === 0 || status === 429 || status >= 500);
}

/** Returns the action to offer, or null if there is none. A known code takes precedence over the status. */
export function actionFor(refusal: { status: number; code: string }): RefusalAction | null {
  const { status, code } = refusal;
  if (EXHAUSTED.has(code)) return "wait";
  const known = ACTIONS.get(code);
  if (known !== undefined) return known;
  if (status === 401) return "sign-in";
  if (status === 402 || status === 429) return "wait";
  if (status === 426) return "update";
  if (status === 451) return "region";
  return status === 0 || status >= 500 ? "retry" : null;
}

async function readRecord(answer: Response): Promise<Map<string, unknown>> {
  try {
    const body: unknown = await answer.json();
    return new Map(isRecord(body) ? Object.entries(body) : []);
  } catch {
    return new Map();
  }
}

/** Seconds; a date in the header is ignored. */
function retryAfterHeader(answer: Response): number | null {
  const seconds = toFinite(answer.headers.get("retry-after"));
  return seconds !== null && seconds > 0 ? seconds : null;
}

/** A missing or blank value is null, not zero. */
function toFinite(value: unknown): number | null {
  if (typeof value === "string" ? !value.trim() : typeof value !== "number") return null;
  return finiteOrNull(Number(value));
}

function finiteOrNull(value: unknown): number | null {
  return typeof value === "number" && Number.isFinite(value) ? value : null;
}

function textOrNull(value: unknown): string | null {
  return typeof value === "string" && value ? value : null;
}

function matchOrNull(value: unknown, pattern: RegExp): string | null {
  return typeof value === "string" && pattern.test(value) ? value : null;
}
