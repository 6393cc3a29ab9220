/*
 * Paints a waiting plan, takes the user away for 15 minutes of test clock, and expects the same
 * text once they return. The desk is told to look again after both changes, and the card must be
 * gone in between.
 */
import { expect, test } from "vitest";
import { createTestDesk } from "#dev/test-kit/card-desk.ts";
import type { LaneCard } from "./cards/index.ts";
import { createLaneCardSurface } from "./notch-surface.ts";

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
  Object.assign(world, { isUserHere: false, isHidden: true });
  desk.lookAgain();
  expect(text()).toBeUndefined();
  await clock.advance(15 * 60_000);
  Object.assign(world, { isUserHere: true, isHidden: false });
  desk.lookAgain();
  expect(text()).toBe(PLAN.text);
});
