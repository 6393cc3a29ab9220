/*
 * Checks which failures reach the page as a bare message and which also carry the gateway's code,
 * action and limits. A refusal counts whether a model error wraps it or a lane's own error holds
 * it in `gateway`.
 */
import { expect, test } from "vitest";
import { ModelError } from "#main/providers/human-error.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { errorPayload } from "./refusal-payload.ts";

/**
 * Its text "Too old." must not reach the page: the row that carries it expects the outer error's
 * message.
 */
const refusal = new GatewayError(426, "client_update_required", "Too old.", { minClient: "2.0.0" });

test.each([
  { said: "a plain failure", error: new Error("No answer."), payload: { message: "No answer." } },
  { said: "a thrown text", error: "gone", payload: { message: "gone" } },
  {
    said: "a lane's own error with the refusal behind it",
    error: Object.assign(new Error("The task stopped."), { gateway: refusal }),
    payload: {
      message: "The task stopped.",
      code: "client_update_required",
      action: "update",
      bucket: null,
      resetsAt: null,
      retryAfter: null,
      minClient: "2.0.0",
    },
  },
  {
    said: "a model call that the gateway refused",
    error: new ModelError(
      new GatewayError(401, "auth_required", "Sign in to continue."),
      "managed",
    ),
    payload: {
      message: "Sign in to continue.",
      code: "auth_required",
      action: "sign-in",
      bucket: null,
      resetsAt: null,
      retryAfter: null,
      minClient: null,
    },
  },
])("$said", ({ error, payload }) => {
  // `toEqual` ignores undefined keys but not null ones, so absent limits must arrive as explicit
  // nulls.
  expect(errorPayload(error)).toEqual(payload);
});
