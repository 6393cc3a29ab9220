import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { CALL_OFFER_OWNER } from "../gates/offer-text.ts";
import { createCallOffer } from "./call-offer.ts";

const ZOOM = "us.zoom.xos";

/** The card of an offer on a Zoom call is on screen. */
async function setUp() {
  const clock = createTestClock();
  let owner: string | null = null;
  const offers = createCallOffer({
    clock,
    cards: {
      card: () => ((owner = CALL_OFFER_OWNER), true),
      cardClear: () => ((owner = null), true),
      cardOwner: () => owner,
    },
    meetingTitle: () => "",
    callAppIdentity: () => Promise.resolve({ name: "Zoom", appIcon: "" }),
    isWanted: () => true,
  });
  const app = { key: ZOOM, bundle: ZOOM, name: "Zoom", pid: 7, legacy: false };
  await offers.showCallOffer({ key: ZOOM, app, appBundle: ZOOM, host: "" });
  const shownAt = clock.now();
  /** The talk keys are held for two seconds, beginning `after` ms. */
  const say = (words: string, after = 1000) =>
    offers.answerIn(words, { heldSince: shownAt + after, endedAt: shownAt + after + 2000 });
  return { offers, say };
}

test.each([
  ["Yes, please.", "approve"],
  ["Yeah, go ahead.", "approve"],
  ["Haan, likh lo", "approve"],
  ["No, thank you.", "deny"],
  ["Not now.", "deny"],
  ["No, open the other file.", null],
  ["Stop.", null],
  ["Yes?", null],
  ["What time is it?", null],
])("%j answers the offer's card with %j", async (words, answer) => {
  const { say } = await setUp();
  expect(say(words)).toBe(answer);
});

test("a yes that began before the card, or comes after it, starts no notes", async () => {
  const { offers, say } = await setUp();
  expect(say("Yes, please.", -500)).toBeNull();
  offers.take();
  expect(say("Yes, please.")).toBeNull();
});
