/*
 * Runs the lane's card surface on a test card desk, with a clock that the tests move by hand.
 * Cards are painted through the surface, rival cards are asked from the desk directly, and the
 * text on screen shows which one won. The cases follow a card as it is covered, replaced,
 * dismissed or hidden, and check that the surface's own state keeps up.
 */
import { expect, test, vi } from "vitest";
import { createTestDesk } from "#dev/test-kit/card-desk.ts";
import type { LaneCard } from "./cards/index.ts";
import { createLaneCardSurface } from "./notch-surface.ts";

const START = "video-start";
const plan: LaneCard = {
  icon: "film",
  text: "Edit “Talk”?",
  actions: [{ id: START, label: "Start" }],
  timeoutMs: 0,
};
/**
 * Keeps the plan's button, so as news it is ranked "offer"; without an action it would be a
 * "notice".
 */
const news: LaneCard = { ...plan, text: "Your edit is ready." };
const question = { text: "Run this?", actions: [{ id: "yes", label: "Run" }] };

function setUp() {
  const screen = createTestDesk();
  const seen = vi.fn();
  const answered = vi.fn();
  const { ask, isUp } = screen.desk;
  const surface = createLaneCardSurface({ ask, isUp, seen, answered });
  return { ...screen, seen, answered, surface };
}

test("a plan comes back after the question that covered it, and is answered once", async () => {
  const { surface, desk, clock, text, press, seen, answered } = setUp();
  surface.paint(plan, { isNews: false });
  desk.ask({ owner: "agent", rank: "question", card: question });
  // Covered isn't closed: `isUp` is false while the desk still holds the plan.
  expect([text(), surface.isUp()]).toEqual([question.text, false]);
  press("yes");
  await clock.advance(0);
  expect([text(), surface.isUp()]).toEqual([plan.text, true]);
  expect(seen).toHaveBeenLastCalledWith([START]);
  press(START);
  // One call in all: the "yes" went to the agent's card and didn't reach the lane's `answered`.
  expect([answered.mock.calls, surface.isOpen()]).toEqual([[[START]], false]);
});

test("the lane's next card replaces its last one, and news gives way to notices", async () => {
  const { surface, desk, clock, text, dismiss } = setUp();
  surface.paint(plan, { isNews: false });
  surface.paint(news, { isNews: true });
  // `paint` closes the old card before it asks for the new one, so no plan is left waiting behind
  // the news.
  expect([text(), desk.waiting]).toEqual([news.text, 0]);
  desk.ask({ owner: "notes", rank: "notice", card: { text: "Saved." } });
  expect(text()).toBe("Saved.");
  await clock.advance(12_000);
  expect(text()).toBe(news.text);
  dismiss();
  await clock.advance(0);
  expect([text(), surface.isOpen()]).toEqual([undefined, false]);
});

const PLAN: LaneCard = {
  icon: "film",
  text: "Edit “Talk”?",
  actions: [{ id: "video-start", label: "Start" }],
  timeoutMs: 0,
};

test("a plan that waits for its yes is back after the screen was locked for a while", async () => {
  const { desk, clock, world, text } = createTestDesk();
  const { ask, isUp } = desk;
  createLaneCardSurface({ ask, isUp, seen() {}, answered() {} }).paint(PLAN, { isNews: false });
  // The desk takes notice of the changed world at `lookAgain`, so each change is followed by that
  // call.
  Object.assign(world, { isUserHere: false, isHidden: true });
  desk.lookAgain();
  expect(text()).toBeUndefined();
  await clock.advance(15 * 60_000);
  Object.assign(world, { isUserHere: true, isHidden: false });
  desk.lookAgain();
  expect(text()).toBe(PLAN.text);
});
