/**
 * NAME     account: the signed-in account, as reported to a page
 * PURPOSE  A page shows who is signed in and what a refusal offers, without ever holding a token.
 * SCOPE    Types only, with no imports, since both pages and the main process use them.
 */

/** The action to offer after a refusal. */
export type RefusalAction = "sign-in" | "wait" | "update" | "support" | "region" | "retry";

export interface AccountStatus {
  signedIn: boolean;
  email?: string | null;
  /** As the account holder entered it; absent if not entered. */
  name?: string;
  /** Delete account is offered. */
  canDelete?: true;
}

/** `error`: a gateway refusal's code, or one of the sign-in's own, such as "sign_in_cancelled" and "invalid_code". */
export type SignInAnswer = { ok: true; email: string | null } | { ok: false; error: string };

/** `retryAfter`: seconds. */
export type EmailStartAnswer =
  | { ok: true }
  | { ok: false; error: string; retryAfter: number | null };

/** The gateway's full response to an account request, or its refusal. */
export type AccountAnswer = { ok: true; [field: string]: unknown } | AccountRefusal;
export interface AccountRefusal {
  ok: false;
  error: string;
  status?: number;
  action?: RefusalAction | null;
  /** Seconds. */
  retryAfter?: number | null;
  resetsAt?: string | null;
  /** "connect": the request never left this computer. */
  stage?: "connect" | "unknown";
  /** A sentence to show. */
  message?: string;
}

/** `pending`: saved locally, and sent at a later start. */
export type UpdateEmailsAnswer =
  | { ok: true; sent: boolean }
  | { ok: false; sent: false; pending: true }
  | { ok: false; sent: false; error: string };

/** `started`: the confirmation appears on a card. */
export type DeleteAccountAnswer = { ok: true; started: true } | { ok: false; reason: string };
