/**
 * NAME     account: channels for signing in, signing out and deleting the account
 * PURPOSE  The page shows the account; tokens stay in the main process.
 * SCOPE    merged into `#bridge/channels.ts`
 */
import type {
  AccountAnswer,
  AccountStatus,
  DeleteAccountAnswer,
  EmailStartAnswer,
  SignInAnswer,
  UpdateEmailsAnswer,
} from "../types/account.ts";
import { request, toMain } from "./kinds.ts";

export const accountChannels = {
  "auth:status": request<[], AccountStatus>("ov.authStatus"),
  /** False: the service is not offered in this country. Null: unknown, so setup continues. */
  "auth:availability": request<[], { available: boolean | null }>("ov.authAvailability"),
  /** Resolves when the browser sign-in finishes. `auth:pending` is pushed first. */
  "auth:sign-in": request<[], SignInAnswer>("ov.authSignIn"),
  "auth:cancel-sign-in": request<[], void>("ov.authCancelSignIn"),
  "auth:email-start": request<[address: string], EmailStartAnswer>("ov.authEmailStart"),
  "auth:email-verify": request<[address: string, code: string], SignInAnswer>("ov.authEmailVerify"),
  "auth:sign-out": request<[], { ok: true } | { ok: false; error: string }>("ov.authSignOut"),
  "auth:update-emails": request<[on: boolean], UpdateEmailsAnswer>("ov.authUpdateEmails"),
  "auth:delete-account": request<[], DeleteAccountAnswer>("ov.authDeleteAccount"),
  "auth:usage": request<[], AccountAnswer>("ov.authUsage"),
};

export const accountPushes = {
  /** Work begun under another epoch drops its result. */
  "auth:changed": toMain<{ epoch: number }>(),
  /**
   * Sent directly to the page that started the sign-in, never through `send`: the code proves that
   * it is the same user.
   */
  "auth:pending": toMain<{ confirmCode: string }>(),
  "auth:region-held": toMain<void>(),
};
