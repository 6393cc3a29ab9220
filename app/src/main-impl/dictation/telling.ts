/**
 * NAME     telling: tells the user why dictated words were not typed
 * PURPOSE  A refusal keeps the gateway's message and its button.
 * SCOPE    createDictationTelling, for dictation/wire.ts.
 */
import { GatewayError } from "#main/services/gateway/errors.ts";
import { reportRefusal } from "../answer/failure-telling.ts";

const SIGN_IN = "Sign in to dictate.";

export function createDictationTelling(deps: Parameters<typeof reportRefusal>[1]) {
  return {
    askToSignIn: () => reportRefusal(new GatewayError(401, "auth_required", SIGN_IN), deps),
    refused: (error: unknown) => reportRefusal(error, deps),
    tell: (message: string): void =>
      deps.send("notice", { message, kind: "warning", rank: "answer" }),
  };
}
