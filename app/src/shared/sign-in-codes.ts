/**
 * NAME     sign-in-codes: the gateway's refusal codes for credentials that are gone
 * PURPOSE  After any of them only a new sign-in helps.
 * SCOPE    SIGN_IN
 */
export const SIGN_IN: ReadonlySet<string> = new Set([
  "auth_required",
  "invalid_token",
  "token_expired",
  "session_revoked",
  "not_provisioned",
  "invalid_grant",
]);
