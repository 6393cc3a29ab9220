/**
 * NAME     fail-reason: turns a failed video job's code into a reason that the user understands
 * NOTES    Never reads the failure's text. Null leads to the plain line that the edit failed.
 */
import { SIGN_IN } from "#main/shared/sign-in-codes.ts";
import { isRecord } from "#main/shared/values.ts";

export const FAIL_REASONS = [
  "dev-key-refused",
  "dev-key-missing",
  "speech-refused",
  "speech-unavailable",
  "offline",
  "service-unavailable",
  "out-of-credits",
  "out-of-allowance",
  "out-of-listening",
  "signed-out",
  "update-required",
  "not-saved",
] as const;
export type FailReason = (typeof FAIL_REASONS)[number];

/**
 * These codes give the same reason in whatever phase the job failed. The sign-in codes are spread
 * in from the shared list.
 */
const REASONS: ReadonlyMap<string, FailReason> = new Map([
  ["network_error", "offline"],
  ...[...SIGN_IN].map((code) => [code, "signed-out"] as const),
  ["client_update_required", "update-required"],
  ["credits_exhausted", "out-of-credits"],
  ["agent_messages_exhausted", "out-of-credits"],
  ["agent_allowance_exhausted", "out-of-allowance"],
  ["meeting_hours_exhausted", "out-of-listening"],
  ["results_not_saved", "not-saved"],
]);

/** Only while the recording was heard. */
const SPEECH_REFUSALS: ReadonlySet<string> = new Set([
  "upstream_refused",
  "audio_rejected",
  "chunk_too_long",
  "payload_too_large",
  "language_unsupported",
  "stream_language_unsupported",
  "bad_response",
]);
/**
 * What these mean depends on the phase: speech-unavailable while hearing, service-unavailable
 * otherwise.
 */
const PASSING: ReadonlySet<string> = new Set([
  "upstream_busy",
  "upstream_unavailable",
  "upstream_timeout",
  "upstream_error",
  "upstream_truncated",
  "service_unavailable",
  "provider_outage",
  "rate_limited",
  "fair_use_limited",
  "voice_paused",
  "internal",
]);

/**
 * The first match decides: the dev key codes, then the fixed table, then the codes that depend on
 * the phase. A failure that is not a record has no code and gives null.
 */
export function failReason(failure: unknown): FailReason | null {
  const { code, during, engine } = isRecord(failure) ? failure : {};
  if (typeof code !== "string" || code === "") return null;
  const wasHearing = during === "speech";
  const isDev = engine === "dev";
  // With another engine the key is not named: the reason is speech-refused while hearing, and null
  // otherwise.
  if (code === "dev_key_rejected" || code === "dev_key_quota") {
    if (isDev) return "dev-key-refused";
    return wasHearing ? "speech-refused" : null;
  }
  if (code === "dev_key_missing") return isDev ? "dev-key-missing" : null;
  const reason = REASONS.get(code);
  if (reason) return reason;
  // Outside the speech phase a code such as "audio_rejected" falls through to null.
  if (wasHearing && SPEECH_REFUSALS.has(code)) return "speech-refused";
  // An unknown code ends here, so a new code stays without a reason until it is added to a table.
  if (!PASSING.has(code)) return null;
  return wasHearing ? "speech-unavailable" : "service-unavailable";
}
