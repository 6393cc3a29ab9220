/**
 * NAME     account: the signed-in account, as the main process tells a page of it
 * PURPOSE  a page shows who is signed in and what a refusal offers, without ever holding a token
 * SCOPE    types only and nothing imported, since pages and the main process both read them
 */

/** The one thing to offer after a refusal. */
export type RefusalAction = "sign-in" | "wait" | "update" | "support" | "region" | "retry";

export interface AccountStatus {
  signedIn: boolean;
  email?: string | null;
  /** As the account holder wrote it; absent when they did not. */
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

/** What the gateway answered to the account's own question, every field of it, or its refusal. */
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

/** `pending`: kept, and sent at a later start. */
export type UpdateEmailsAnswer =
  | { ok: true; sent: boolean }
  | { ok: false; sent: false; pending: true }
  | { ok: false; sent: false; error: string };

/** `started`: its question comes up on a card. */
export type DeleteAccountAnswer = { ok: true; started: true } | { ok: false; reason: string };
