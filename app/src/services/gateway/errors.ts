/**
 * NAME     errors: every failure of a gateway call, as one typed error
 * PURPOSE  callers read a code and offer one action, whatever went wrong on the way
 * SCOPE    GatewayError, fromResponse (the client), refusalFor (heartbeats), isTransient, actionFor
 * NOTES    details that don't fit their rule become null: they are shown to people and kept in records
 */
import { cutText } from "#page/lib/common/cut-text.ts";
import { ACTIONS, EXHAUSTED, REFUSALS, SIGN_IN, type RefusalAction } from "./refusal-tables.ts";
import { isRegionHeld, noteRegionHeld, REGION_HELD_CODE, REGION_HELD_TEXT } from "./region.ts";

export { ACTIONS, EXHAUSTED, REFUSALS, SIGN_IN, type RefusalAction };

const PROBLEMS_MAX = 20;
const PROBLEM_MAX_LENGTH = 300;
const CLIENT_VERSION = /^\d+\.\d+\.\d+$/;
const REASON = /^[a-z][a-z0-9_]{0,39}$/;

/** As they came: each one is checked when the error is made. */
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
  /** 0 when no answer came. */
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
  /** Only on `network_error`. "connect": nothing can have reached the service, so asking again is never billed twice. */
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

/** The error of a refused answer; a body that says nothing still gives a code and a sentence. */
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

/** The error behind a heartbeat's refusal code; null for "closed" and "expired", which are not the user's to act on. */
export function refusalFor(code: unknown): GatewayError | null {
  const number = String(code);
  if (!/^OT\d{3}$/.test(number)) return null;
  const refusal = REFUSALS.get(number);
  if (refusal) return new GatewayError(refusal.status, refusal.code, refusal.message);
  return new GatewayError(500, "internal", "Something went wrong. Try again in a moment.");
}

/** Whether the failure may pass by itself. */
export function isTransient(error: unknown): boolean {
  if (typeof error !== "object" || error === null || !("status" in error)) return false;
  const status = toFinite(error.status);
  return status !== null && (status === 0 || status === 429 || status >= 500);
}

/** The one thing to offer; null when the refusal is only said. A known code decides, even against its status. */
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
    const isRecord = typeof body === "object" && body !== null && !Array.isArray(body);
    return new Map(isRecord ? Object.entries(body) : []);
  } catch {
    return new Map();
  }
}

/** Seconds; a date in the header is ignored. */
function retryAfterHeader(answer: Response): number | null {
  const seconds = toFinite(answer.headers.get("retry-after"));
  return seconds !== null && seconds > 0 ? seconds : null;
}

/** What is missing or blank is not zero. */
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
