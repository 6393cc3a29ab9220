/**
 * NAME     refusal-tables: maps the gateway's refusal codes to user actions
 * PURPOSE  A refusal offers the same action on every lane.
 * SCOPE    ACTIONS, EXHAUSTED, SIGN_IN, REFUSALS. Read them through `errors.ts`.
 * NOTES    Codes are outside input, so every table is a Map or a Set. REFUSALS mirrors the gateway's list.
 */

import type { RefusalAction } from "#bridge/types/account.ts";
import { SIGN_IN } from "#main/shared/sign-in-codes.ts";

export type { RefusalAction } from "#bridge/types/account.ts";
export { SIGN_IN };

export interface Refusal {
  readonly status: number;
  readonly code: string;
  readonly message: string;
}

/** An allowance is used up until it resets. */
export const EXHAUSTED: ReadonlySet<string> = new Set([
  "credits_exhausted",
  "talk_messages_exhausted",
  "agent_messages_exhausted",
  "agent_run_budget_exhausted",
  "dictation_exhausted",
  "meeting_hours_exhausted",
]);

const CODES_BY_ACTION: readonly (readonly [RefusalAction | null, readonly string[]])[] = [
  ["sign-in", [...SIGN_IN]],
  ["update", ["client_update_required"]],
  [
    "wait",
    [
      "fair_use_limited",
      "rate_limited",
      "too_many_attempts",
      "concurrency_limited",
      "voice_paused",
      // No standby vendor is left, so an immediate retry would fail again.
      "provider_outage",
    ],
  ],
  ["support", ["account_suspended", "account_closed", "deletion_paused", "email_mismatch"]],
  ["region", ["region_unavailable"]],
  [
    "retry",
    [
      "upstream_busy",
      "upstream_unavailable",
      "upstream_timeout",
      "upstream_error",
      "upstream_truncated",
      "service_unavailable",
      "network_error",
      "internal",
      "connector_unreachable",
    ],
  ],
  // No action: the request was invalid, or the current screen already shows what to do.
  [
    null,
    [
      "session_required",
      "turn_required",
      "run_required",
      "request_conflict",
      "agent_step_in_flight",
      "invalid_request",
      "invalid_json",
      "feature_required",
      "feature_unavailable",
      "language_unsupported",
      "stream_language_unsupported",
      "payload_too_large",
      "chunk_too_long",
      "audio_rejected",
      "email_unverified",
      "forbidden_origin",
      "invalid_signature",
      "otp_throttled",
      "method_not_allowed",
      "unsupported_media_type",
      "image_too_large",
      "invalid_image",
      "feature_route_mismatch",
      "system_not_accepted",
      "prompt_contract_required",
      "prompt_unknown",
      "prompt_feature_mismatch",
      "terms_invalid",
      "unknown_schedule",
      "client_closed_request",
      "invalid_email",
      "invalid_code",
      "connector_url_invalid",
      "connector_address_blocked",
      "connector_redirect",
      "connector_reply_too_large",
      "connector_auth",
      "connector_error",
      "connector_bad_reply",
      "connector_rpc_error",
      "connector_tool_unknown",
      "connector_needs_approval",
      "video_state_invalid",
      "video_state_expired",
      "plan_changed",
    ],
  ],
];

export const ACTIONS: ReadonlyMap<string, RefusalAction | null> = new Map(
  CODES_BY_ACTION.flatMap(([action, codes]) => codes.map((code) => [code, action] as const)),
);

const SEE_USAGE = "See Settings → Usage & Plan.";

/** The numbered refusals that a heartbeat names when a metered grant must stop. */
export const REFUSALS: ReadonlyMap<string, Refusal> = new Map(
  (
    [
      ["OT001", 402, "talk_messages_exhausted", "You have used this month’s talk messages."],
      ["OT002", 402, "agent_messages_exhausted", "You have used this month’s agent messages."],
      ["OT003", 402, "agent_run_budget_exhausted", "This task needs more credits to continue."],
      ["OT004", 402, "dictation_exhausted", "You have used this month’s dictation."],
      [
        "OT005",
        402,
        "meeting_hours_exhausted",
        `You’ve used this month’s Notetaker hours. ${SEE_USAGE}`,
      ],
      ["OT006", 402, "credits_exhausted", `You’ve used this month’s credits. ${SEE_USAGE}`],
      ["OT010", 429, "fair_use_limited", "You have reached the fair-use limit for now."],
      ["OT011", 429, "rate_limited", "Too many requests. Slow down for a moment."],
      ["OT012", 429, "concurrency_limited", "Too many requests at once. Try again in a moment."],
      ["OT014", 503, "voice_paused", "Voice is paused right now. Try again later."],
      ["OT021", 403, "account_suspended", "This account is suspended."],
      ["OT022", 401, "not_provisioned", "Sign in again to continue."],
      ["OT023", 401, "invalid_grant", "Sign in again to continue."],
      ["OT024", 401, "session_revoked", "Your session has ended. Sign in again."],
      ["OT026", 400, "session_required", "Start a session first."],
      ["OT027", 400, "turn_required", "A turn id is required."],
      ["OT028", 400, "run_required", "An open agent run is required."],
      ["OT029", 409, "agent_step_in_flight", "A step of this task is still running."],
      ["OT030", 409, "request_conflict", "That request conflicts with another one."],
      ["OT034", 403, "account_closed", "This account is being deleted."],
    ] as const
  ).map(([number, status, code, message]) => [number, { status, code, message }]),
);
