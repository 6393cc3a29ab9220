/**
 * NAME     account: channels of signing in, out and away
 * PURPOSE  the page shows the account; tokens stay in the main process
 * SCOPE    joined into `#bridge/channels.ts`
 */
import { request, toMain } from "./kinds.ts";

export const accountChannels = {
  "auth:status": request("ov.authStatus"),
  "auth:availability": request("ov.authAvailability"),
  "auth:sign-in": request("ov.authSignIn"),
  "auth:cancel-sign-in": request("ov.authCancelSignIn"),
  "auth:email-start": request<[address: string]>("ov.authEmailStart"),
  "auth:email-verify": request<[address: string, code: string]>("ov.authEmailVerify"),
  "auth:sign-out": request("ov.authSignOut"),
  "auth:update-emails": request<[on: boolean]>("ov.authUpdateEmails"),
  "auth:delete-account": request("ov.authDeleteAccount"),
  "auth:usage": request("ov.authUsage"),
};

export const accountPushes = {
  /** Work begun under another epoch drops its result. */
  "auth:changed": toMain<{ epoch: number }>(),
  /** Straight to the page that asked to sign in, never through `send`: the code proves it is the same person. */
  "auth:pending": toMain<{ confirmCode: string }>(),
  "auth:region-held": toMain<void>(),
};
