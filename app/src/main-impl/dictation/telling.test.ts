import { expect, test } from "vitest";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { createDictationTelling } from "./telling.ts";

/** `asking`: a question is open, which holds back every other card. */
function setUp({ asking = true } = {}) {
  const notices: unknown[] = [];
  const captions: string[] = [];
  const queued: string[] = [];
  const card = asking ? { ids: ["nt-consent-stop"], decision: true } : null;
  const telling = createDictationTelling({
    state: { notchMode: true },
    send: (channel: string, payload?: unknown) => void notices.push([channel, payload]),
    cards: {
      state: () => ({ card }),
      cardClear: () => true,
      showNotice: () => {},
      card: ({ text, actions = [] }) =>
        queued.push([text, ...actions.map(({ label }) => label)].join(" | ")) > 0,
      parts: {
        withoutCard: {
          say: async () => expect.fail("Dictation is silent."),
          caption: (line) => void captions.push(line),
        },
      },
    },
  });
  return { telling, notices, captions, queued };
}
const KEPT = "The service could not be reached. I kept your words.";
const suspended = new GatewayError(403, "account_suspended", "This account is suspended.");

test("behind an open question, the user is told at once, and only a card with a button waits", () => {
  const { telling, notices, captions, queued } = setUp();
  telling.tell("I didn’t catch that.");
  telling.refused(suspended);
  expect([captions, notices, queued]).toEqual([
    ["I didn’t catch that.", suspended.message],
    [],
    [],
  ]);
  captions.length = 0;
  telling.askToSignIn();
  expect(telling.offerKept(KEPT)).toBe(true);
  expect([captions, queued]).toEqual([
    ["Sign in to dictate.", KEPT],
    ["Sign in to dictate. | Sign in", `${KEPT} | Type them now`],
  ]);
});

test("without a question, each has its own card or notice", () => {
  const { telling, notices, captions, queued } = setUp({ asking: false });
  telling.tell("I didn’t catch that.");
  telling.refused(suspended);
  telling.offerKept(KEPT);
  expect(captions).toEqual([]);
  expect(notices).toHaveLength(1);
  expect(queued).toEqual([suspended.message, `${KEPT} | Type them now`]);
});
