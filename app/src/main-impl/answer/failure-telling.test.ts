import { afterAll, beforeAll, expect, test } from "vitest";
import { createTestDesk } from "#dev/test-kit/card-desk.ts";
import { REFUSAL_CODES } from "#dev/gateway/refusals.ts";
import { type Gateway, startGateway } from "#dev/gateway/server.ts";
import { type SignedIn, signedIn } from "#dev/gateway/signed-in.ts";
import { ANSWER_FAILED } from "#main/answer/refusal-payload.ts";
import { ModelError } from "#main/providers/human-error.ts";
import { reportRefusal, tellSpokenFailure, tellTypedFailure } from "./failure-telling.ts";

let gateway: Gateway;
let ada: SignedIn;
beforeAll(async () => {
  gateway = await startGateway({ paceMs: 0 });
  ada = await signedIn(gateway);
});
afterAll(() => gateway.close());

/** The error that a model call rejects with when the gateway refuses it. */
async function refusedWith(code: string): Promise<ModelError> {
  gateway.faults.arrange({ route: "/v1/sessions", refuse: code, times: 2 });
  const failure: unknown = await ada.client.post("/v1/sessions", {}).catch((error) => error);
  gateway.faults.clear();
  return new ModelError(failure, "managed");
}

/** `audible`: a line that is said can be heard. */
function setUp({ inWindow = false, audible = false } = {}) {
  const screen = createTestDesk();
  const said: string[] = [];
  const pushes: [string, unknown][] = [];
  return {
    ...screen,
    said,
    pushes,
    state: {
      notchMode: !inWindow,
      firstRunPending: false,
      win: { isFocused: () => inWindow },
    },
    /** The last notice, which the card desk would show. */
    notice: () => Object(pushes.findLast(([channel]) => channel === "notice")?.[1]).message,
    send: (channel: string, payload?: unknown) => void pushes.push([channel, payload]),
    cards: {
      ask: screen.desk.ask,
      parts: {
        withoutCard: {
          async say(line: string) {
            if (audible) said.push(line);
            return audible;
          },
          caption() {},
        },
      },
    },
  };
}

const BUTTONS = new Map([
  ...["auth_required", "invalid_token", "token_expired", "session_revoked"].map(
    (code) => [code, "Sign in"] as const,
  ),
  ...["not_provisioned", "invalid_grant"].map((code) => [code, "Sign in"] as const),
  ["client_update_required", "Update"],
]);

test("shows each gateway refusal with its own message and action", async () => {
  for (const code of REFUSAL_CODES) {
    const error = await refusedWith(code);
    const at = setUp();
    expect(tellTypedFailure(error, at)).toBe("gateway");
    expect(at.pushes).toContainEqual(["answer:error", expect.objectContaining({ code })]);
    await Promise.resolve(); // the region sentence is shown only once it turns out not to be heard
    const notices = at.pushes.map(([, payload]) => Object(payload).message);
    expect([at.text(), ...notices.slice(1)], code).toContain(error.message);
    const button = { "Sign in": "refusal-sign-in", Update: "refusal-update" }[
      BUTTONS.get(code) ?? ""
    ];
    expect(at.press(button ?? "refusal-sign-in"), code).toBe(button !== undefined);
  }
});

test("the next question ends its refusal, and not one of background work", async () => {
  const at = setUp();
  const error = await refusedWith("auth_required");
  reportRefusal(error, at);
  tellSpokenFailure(error, "Try again.", at);
  await at.clock.advance(2000);
  at.desk.questionAsked();
  await at.clock.advance(0);
  expect([at.text(), at.desk.waiting]).toEqual([error.message, 0]);
});

test("never shows an internal error's text", () => {
  const at = setUp();
  expect(tellTypedFailure(new TypeError("x is not a function"), at)).toBe("other");
  expect(at.notice()).toBe(ANSWER_FAILED);
  reportRefusal(new SyntaxError("Unexpected token <"), at);
  expect(at.text()).toBe("Something went wrong. Try again in a moment.");
});

test("leaves the telling to the main window while the user works there", async () => {
  const at = setUp({ inWindow: true });
  const error = await refusedWith("credits_exhausted");
  tellTypedFailure(error, at);
  reportRefusal(error, at);
  expect(at.pushes).toEqual([
    ["answer:error", expect.objectContaining({ message: error.message })],
    ["notice", { message: error.message, kind: "warning" }],
  ]);
  expect(at.text()).toBeUndefined();
});

test("shows nothing for a region refusal that Moxel has said aloud", async () => {
  const at = setUp({ audible: true });
  const error = await refusedWith("region_unavailable");
  tellTypedFailure(error, at);
  await Promise.resolve();
  expect([at.said, at.pushes.length, at.text()]).toEqual([[error.message], 1, undefined]);
});

test("tells a spoken turn's failure by its cause", async () => {
  const declined = { stopReason: "refusal", message: "raw", userMessage: "Not that one." };
  for (const { error, cause, shown } of [
    {
      error: new Error("wrapped", { cause: await refusedWith("auth_required") }),
      cause: "gateway",
      shown: "Sign in to continue.",
    },
    { error: new Error("wrapped", { cause: declined }), cause: "refusal", shown: "Not that one." },
    { error: new TypeError("x is not a function"), cause: "generic", shown: "Try again." },
  ]) {
    const at = setUp();
    expect(tellSpokenFailure(error, "Try again.", at)).toBe(cause);
    expect(at.notice() ?? at.text()).toBe(shown);
  }
});
