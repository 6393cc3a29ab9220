/*
 * Puts the keeper on a card desk over a fake surface, and checks who holds the screen and how long
 * each showing may last. Two flags say whether the surface takes cards and whether a recording
 * runs. The keeper notices a changed flag at its next poll, hence the steps of 1,500 ms.
 */
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createCardDesk } from "#main/notch/notch-helper/card-owner.ts";
import { consentCard } from "../recording-notice/card.ts";
import { createConsentKeeper } from "./consent-keeper.ts";

const card = consentCard({ fresh: true, reminder: true, chatNotice: true });

function setUp() {
  const clock = createTestClock();
  const surface = { takes: true, capturing: true, shown: [] as number[] };
  const desk = createCardDesk(() => ({
    show(shown) {
      // Counting only cards with a priority keeps the question and the offer out of this list.
      if (surface.takes && shown.priority) surface.shown.push(shown.timeoutMs ?? 0);
      return surface.takes && "shown";
    },
    clear: () => true,
  }));
  const remind = vi.fn<() => void>();
  const keeper = createConsentKeeper({
    clock,
    cards: desk,
    capturing: () => surface.capturing,
    yields: ["nt-offer"],
    remind,
  });
  const start = () => card && keeper.start(card, { reminder: true });
  return { clock, surface, desk, remind, keeper, start };
}

test("it waits for another's question, replaces an offer, and comes back with its full time when lost", async () => {
  const { clock, surface, desk, keeper, start } = setUp();
  desk.card({ text: "Send it?", owner: "agent-ask" });
  start();
  // This owner is not in yields, so put returns false without trying the surface, yet the card
  // stays owed and holds is true.
  expect([keeper.put(), keeper.holds()]).toEqual([false, true]);
  expect(keeper.card()).toBeNull(); // a "no" answers the question on screen, and must not end the recording
  desk.card({ text: "Take notes?", owner: "nt-offer" });
  await clock.advance(1500);
  expect(desk.cardOwner()).toBe("nt-consent");
  await clock.advance(30_000);
  // The next poll shows the card with its own timeoutMs, so it gets 60,000 ms again and not the
  // 30,000 that were left.
  desk.surfaceEvent({ event: "cardLost" });
  await clock.advance(1500);
  expect(surface.shown).toEqual([60_000, 60_000]);
});

test("an asker behind it goes on as soon as it was answered, and gives up after its own wait", async () => {
  const { clock, keeper, start } = setUp();
  const heard: string[] = [];
  start();
  // This wait ends at 2,000 ms and removes its waiter, so the answer at 3,000 does not call it
  // again.
  keeper.whenFree((isFree) => heard.push(`short ${isFree}`), 2000);
  keeper.whenFree((isFree) => heard.push(`long ${isFree}`));
  await clock.advance(3000);
  keeper.answered();
  expect(heard).toEqual(["short false", "long true"]);
  expect(clock.waiting).toBe(0);
});

test("a surface that can ask nothing holds nobody up, and the reminder is said once", async () => {
  const { clock, surface, remind, keeper, start } = setUp();
  surface.takes = false;
  start();
  // Later polls are refused too, but isTold keeps them from repeating the reminder.
  await clock.advance(10_000);
  expect([keeper.holds(), remind.mock.calls.length]).toEqual([false, 1]);
  surface.takes = true;
  await clock.advance(1500);
  expect(keeper.holds()).toBe(true);
  surface.capturing = false;
  await clock.advance(1500);
  expect([keeper.card(), clock.waiting]).toEqual([null, 0]);
});

test("restated near its end it stays 5 seconds, and once its time is up never again", async () => {
  const { clock, surface, keeper, start } = setUp();
  start();
  await clock.advance(58_000);
  expect(keeper.restate()).toBe(true);
  // Restating leaves until at the first deadline, so at 60,000 ms nothing is left and the card
  // cannot be prolonged again.
  await clock.advance(2000);
  expect(keeper.restate()).toBe(false);
  expect(surface.shown).toEqual([60_000, 5000]);
});
