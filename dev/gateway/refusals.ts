/**
 * NAME     refusals: the gateway's error responses
 * PURPOSE  Every refusal code that the app knows can be produced, by a route or by fault injection.
 * SCOPE    Refused, which routes throw, and REFUSAL_CODES for tests.
 */
import { ACTIONS, EXHAUSTED, REFUSALS } from "#main/services/gateway/refusal-tables.ts";
import { REGION_HELD_TEXT } from "#main/services/gateway/region.ts";
import type { ErrorEnvelope } from "#main/services/gateway/wire.ts";

/** Numbered refusals define their own status and message. These are the rest. */
const OTHERS: Readonly<Record<string, readonly [status: number, message: string]>> = {
  auth_required: [401, "Sign in to continue."],
  invalid_token: [401, "Sign in again to continue."],
  token_expired: [401, "Sign in again to continue."],
  client_update_required: [426, "This version of Ottervale is too old. Update it to go on."],
  too_many_attempts: [429, "Too many tries. Ask for a new code in a few minutes."],
  provider_outage: [
    503,
    "This part of Ottervale is down for a moment. Try again in a few minutes.",
  ],
  deletion_paused: [503, "Deleting in the app isn’t open yet."],
  email_mismatch: [403, "That’s another account’s email address."],
  region_unavailable: [451, REGION_HELD_TEXT],
  upstream_busy: [429, "The service is busy. Try again in a moment."],
  upstream_unavailable: [503, "The service is busy. Try again in a moment."],
  upstream_timeout: [504, "That took too long. Try again."],
  upstream_error: [502, "Something went wrong on the way. Try again."],
  upstream_truncated: [502, "The answer was cut off. Try again."],
  service_unavailable: [503, "The service is busy. Try again in a moment."],
  internal: [500, "Something went wrong. Try again in a moment."],
  connector_unreachable: [502, "That connector didn’t answer. Try again."],
  invalid_request: [400, "The request isn’t right."],
  invalid_json: [400, "The request isn’t JSON."],
  feature_required: [400, "Name a feature."],
  feature_unavailable: [503, "This isn’t available right now."],
  language_unsupported: [400, "That language isn’t spoken here yet."],
  stream_language_unsupported: [400, "Live voice doesn’t know that language yet."],
  payload_too_large: [413, "That’s too much at once."],
  chunk_too_long: [413, "That recording is too long for one piece."],
  audio_rejected: [400, "That recording couldn’t be read."],
  email_unverified: [403, "Confirm your email address first."],
  forbidden_origin: [403, "This page may not ask that."],
  invalid_signature: [401, "The signature isn’t right."],
  otp_throttled: [429, "A code is already on its way."],
  method_not_allowed: [405, "That can’t be done here."],
  unsupported_media_type: [415, "That kind of file isn’t taken."],
  image_too_large: [413, "That picture is too large."],
  invalid_image: [400, "That picture couldn’t be read."],
  feature_route_mismatch: [400, "That feature is asked for elsewhere."],
  system_not_accepted: [400, "A named prompt takes no words of its own."],
  prompt_contract_required: [400, "The request is written for another version."],
  prompt_unknown: [400, "There is no such prompt."],
  prompt_feature_mismatch: [400, "That prompt belongs to another feature."],
  terms_invalid: [400, "Those words can’t be taken."],
  unknown_schedule: [400, "There is no such schedule."],
  client_closed_request: [499, "The request was taken back."],
  invalid_email: [400, "That isn’t an email address."],
  invalid_code: [400, "That isn’t the code we sent. Check it and try again."],
  connector_url_invalid: [400, "The connector’s address isn’t right."],
  connector_address_blocked: [403, "The connector’s address can’t be reached from here."],
  connector_redirect: [502, "The connector sent us elsewhere."],
  connector_reply_too_large: [502, "The connector’s answer was too long."],
  connector_auth: [400, "The connector didn’t take the token."],
  connector_error: [502, "The connector reported an error."],
  connector_bad_reply: [502, "The connector’s answer couldn’t be read."],
  connector_rpc_error: [502, "The connector refused the call."],
  connector_tool_unknown: [400, "The connector has no such tool."],
  connector_needs_approval: [403, "This needs your yes first."],
  video_state_invalid: [409, "This video job has to be planned again."],
  video_state_expired: [409, "This video job has to be planned again."],
  plan_changed: [409, "The plan has changed. Look at it again."],
};

const TABLE = new Map<string, readonly [status: number, message: string]>([
  ...Object.entries(OTHERS),
  ...[...REFUSALS.values()].map((it) => [it.code, [it.status, it.message]] as const),
]);

/** Every code except `network_error`, which the app itself uses when there is no response. */
export const REFUSAL_CODES: readonly string[] = [...EXHAUSTED, ...ACTIONS.keys()].filter(
  (code) => code !== "network_error",
);

export class Refused extends Error {
  readonly status: number;
  readonly envelope: ErrorEnvelope;

  constructor(code: string, details: ErrorEnvelope & { status?: number } = {}) {
    const [usual, sentence] = TABLE.get(code) ?? [400, "The request isn’t right."];
    const { status = usual, ...envelope } = details;
    super(envelope.message ?? sentence);
    this.status = status;
    this.envelope = { error: code, message: sentence, ...envelope };
  }
}
