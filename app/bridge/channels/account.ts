/**
 * NAME     account: channels of signing in, out and away
 * PURPOSE  the page shows the account; tokens stay in the main process
 * SCOPE    joined into `#bridge/channels.ts`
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
  /** False: the service is not offered in this country. Null: no answer, so setup goes on. */
  "auth:availability": request<[], { available: boolean | null }>("ov.authAvailability"),
  /** Answers once the browser's page is done; `auth:pending` comes first. */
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
  /** Straight to the page that asked to sign in, never through `send`: the code proves it is the same person. */
  "auth:pending": toMain<{ confirmCode: string }>(),
  "auth:region-held": toMain<void>(),
};
