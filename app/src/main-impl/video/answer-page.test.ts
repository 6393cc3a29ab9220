/*
 * Plays the settings window by hand: a real event takes the place of its shown and closed signals,
 * while painting and the front card are mocks. The mocked `present` emits true itself, so opening
 * the page runs through the listener as well. A test then emits false to close the window and
 * counts the repaints.
 */
import { expect, test, vi } from "vitest";
import { createEvent } from "../core/events.ts";
import { createAnswerPage } from "./answer-page.ts";

const STORYBOARD = { runId: "run-1", kind: "storyboard" };

function setUp() {
  const settingsShown = createEvent<[isShown: boolean]>("test");
  const repaint = vi.fn();
  const present = vi.fn(() => settingsShown.emit(true));
  const frontCard = vi.fn(() => STORYBOARD);
  const showPage = createAnswerPage({ window: { present, settingsShown }, frontCard, repaint });
  return { settingsShown, repaint, present, frontCard, showPage };
}

test("a card that was left for its page comes back once, when the window is closed", () => {
  const { settingsShown, repaint, present, showPage } = setUp();
  // Closing a window when no card was left must not paint, nor spoil the round that follows.
  settingsShown.emit(false);
  showPage();
  expect([present.mock.calls, repaint.mock.calls.length]).toEqual([[["edits"]], 0]);
  settingsShown.emit(false);
  settingsShown.emit(false);
  expect(repaint).toHaveBeenCalledTimes(1);
});

test("once the page has answered it, closing the window brings back no later card", () => {
  const { settingsShown, repaint, frontCard, showPage } = setUp();
  showPage();
  // The run stays the same and just the kind differs, so matching on `runId` alone would fail
  // here.
  frontCard.mockReturnValue({ runId: "run-1", kind: "done" });
  settingsShown.emit(false);
  expect(repaint).not.toHaveBeenCalled();
});
