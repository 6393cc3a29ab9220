import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { REFUSAL_CODES } from "#dev/gateway/refusals.ts";
import { type Gateway, startGateway } from "#dev/gateway/server.ts";
import { type SignedIn, signedIn } from "#dev/gateway/signed-in.ts";
import { ANSWER_FAILED } from "#main/answer/refusal-payload.ts";
import { ModelError } from "#main/providers/human-error.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import {
  noticeVoice,
  reportRefusal,
  tellSpokenFailure,
  tellTypedFailure,
} from "./failure-telling.ts";
import type { ShowCard } from "#bridge/types/say.ts";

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

/** `audible`: a line that is said can be heard. `asking`: a question is open, which holds back every other card. */
function desk({
  notchMode = true,
  answerable = true,
  audible = false,
  asking = false,
  focused = true,
} = {}) {
  const said: string[] = [];
  const captions: string[] = [];
  const shown: Parameters<ShowCard>[0][] = [];
  const pushes: [string, unknown][] = [];
  return {
    said,
    captions,
    shown,
    pushes,
    state: {
      notchMode,
      settingsOnly: !notchMode,
      win: { isFocused: () => focused } as ShellWindow,
    },
    send: (channel: string, payload?: unknown) => void pushes.push([channel, payload]),
    cards: {
      state: () => ({ card: asking ? { ids: ["agent-ask-approve"], decision: true } : null }),
      cardClear: () => true,
      parts: {
        withoutCard: {
          async say(line: string, { systemVoice }: { systemVoice: boolean }) {
            if (audible && systemVoice) said.push(line);
            return audible;
          },
          caption: (line: string) => void captions.push(line),
        },
      },
      card(card: Parameters<ShowCard>[0]) {
        if (card.actions && !answerable) return false;
        shown.push(card);
        return true;
      },
      showNotice: ({ message }: { message: string }) => void shown.push({ text: message }),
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

test("shows each gateway refusal on one card, with its own message and action", async () => {
  for (const code of REFUSAL_CODES) {
    const error = await refusedWith(code);
    const at = desk();
    expect(tellTypedFailure(error, at)).toBe("gateway");
    expect(at.pushes).toEqual([["answer:error", expect.objectContaining({ code })]]);
    await Promise.resolve(); // the region sentence is shown only once it turns out not to be heard
    expect(at.shown, code).toHaveLength(1);
    const [{ text, actions = [] } = { text: "" }] = at.shown;
    expect(text).toBe(error.message);
    expect(actions.map(({ label }) => label)).toEqual(BUTTONS.has(code) ? [BUTTONS.get(code)] : []);
  }
});

test("shows the message without its button when cards cannot be answered", async () => {
  const at = desk({ answerable: false });
  tellTypedFailure(await refusedWith("auth_required"), at);
  expect(at.shown).toMatchObject([{ text: "Sign in to continue." }]);
  expect(at.shown[0]).not.toHaveProperty("actions");
});

test("never shows an internal error's text on a card", () => {
  const at = desk();
  expect(tellTypedFailure(new TypeError("x is not a function"), at)).toBe("other");
  reportRefusal(new SyntaxError("Unexpected token <"), at);
  expect(at.shown.map(({ text }) => text)).toEqual([
    ANSWER_FAILED,
    "Something went wrong. Try again in a moment.",
  ]);
});

test("sends a notice, not a card or an answer error, while the main window is visible", async () => {
  const at = desk({ notchMode: false });
  const error = await refusedWith("credits_exhausted");
  reportRefusal(error, at);
  expect(at.pushes).toEqual([["notice", { message: error.message, kind: "warning" }]]);
  expect(at.shown).toEqual([]);
});

test.each([true, false])(
  "a failure told in Settings is also a subtitle, unless Settings has the focus: %s",
  async (focused) => {
    const at = desk({ notchMode: false, focused });
    const refusal = await refusedWith("credits_exhausted");
    tellSpokenFailure(refusal, "Try again.", at);
    tellTypedFailure(new TypeError("x is not a function"), at);
    expect(at.captions).toEqual(focused ? [] : [refusal.message, ANSWER_FAILED]);
    expect([at.pushes.length, at.shown]).toEqual([2, []]);
  },
);

test("shows no card for a region refusal that Moxel has said aloud", async () => {
  const at = desk({ audible: true });
  tellTypedFailure(await refusedWith("region_unavailable"), at);
  await Promise.resolve();
  expect([at.pushes.length, at.shown]).toEqual([1, []]);
});

test.each([
  { audible: true, code: "credits_exhausted", buttons: [] },
  { audible: false, code: "credits_exhausted", buttons: [] },
  { audible: true, code: "auth_required", buttons: ["Sign in"] },
])(
  "while a question is open, $code is told at once and leaves no outdated card (audible: $audible)",
  async ({ audible, code, buttons }) => {
    const at = desk({ asking: true, audible });
    const error = await refusedWith(code);
    tellTypedFailure(error, at);
    await vi.waitFor(() => expect([...at.said, ...at.captions]).toEqual([error.message]));
    expect(at.said).toHaveLength(audible ? 1 : 0);
    // "Sign in" can still be pressed after the question.
    expect(at.shown.flatMap(({ actions = [] }) => actions.map(({ label }) => label))).toEqual(
      buttons,
    );
    expect(at.shown).toHaveLength(buttons.length);
  },
);

test("tells a spoken turn's failure by its cause, on one surface", async () => {
  const at = desk();
  const declined = { stopReason: "refusal", message: "raw", userMessage: "Not that one." };
  const told = [
    new Error("wrapped", { cause: await refusedWith("auth_required") }),
    new Error("wrapped", { cause: declined }),
    new TypeError("x is not a function"),
  ].map((error) => tellSpokenFailure(error, "Try again.", at));
  expect(told).toEqual(["gateway", "refusal", "generic"]);
  expect(at.shown).toMatchObject([{ text: "Sign in to continue." }]);
  expect(at.pushes.slice(1)).toEqual([
    ["notice", { message: "Not that one.", reply: true }],
    ["notice", { message: "Try again.", reply: true }],
  ]);
});

test.each([
  { notchMode: true, shown: [{ icon: "mic", text: "Starting.", once: true }], pushes: [] },
  { notchMode: false, shown: [], pushes: [["notice", { message: "Starting." }]] },
])("a voice notice uses one surface with notchMode $notchMode", ({ notchMode, ...expected }) => {
  const at = desk({ notchMode });
  noticeVoice("Starting.", "mic", at, { once: true });
  expect(at).toMatchObject(expected);
});
