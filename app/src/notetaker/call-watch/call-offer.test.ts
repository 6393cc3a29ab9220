import { expect, test, vi } from "vitest";
import { createTestDesk } from "#dev/test-kit/card-desk.ts";
import { createCallOffer } from "./call-offer.ts";

const ZOOM = "us.zoom.xos";

/** The card of an offer on a Zoom call is on screen. */
async function setUp() {
  const screen = createTestDesk();
  const { clock, desk } = screen;
  const call = { isOn: true };
  const takeNotes = vi.fn();
  const offers = createCallOffer({
    clock,
    ask: desk.ask,
    meetingTitle: () => "",
    callAppIdentity: () => Promise.resolve({ name: "Zoom", appIcon: "" }),
    isWanted: () => call.isOn,
    takeNotes,
  });
  const app = { key: ZOOM, bundle: ZOOM, name: "Zoom", pid: 7, legacy: false };
  await offers.showCallOffer({ key: ZOOM, app, appBundle: ZOOM, host: "" });
  const shownAt = clock.now();
  /** The talk keys are held for two seconds, beginning `after` ms. */
  const say = (words: string, after = 1000) =>
    offers.answerIn(words, { heldSince: shownAt + after, endedAt: shownAt + after + 2000 });
  return { ...screen, call, offers, say, takeNotes };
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

test("an offer that a question covers comes back, unless the call is over by then", async () => {
  const { desk, clock, press, text, say, takeNotes } = await setUp();
  const ask = () =>
    desk.ask({
      owner: "agent",
      rank: "question",
      card: { text: "Send it?", actions: [{ id: "yes", label: "Yes" }] },
    });
  ask();
  expect(say("No, thank you.")).toBeNull(); // it answers the question that is up
  press("yes");
  await clock.advance(0);
  expect(text()).toContain("Zoom");
  press("nt-offer-start");
  expect(takeNotes).toHaveBeenCalledOnce();

  const again = await setUp();
  again.call.isOn = false;
  again.desk.lookAgain();
  expect([again.text(), again.offers.take()]).toEqual([undefined, null]);
});
