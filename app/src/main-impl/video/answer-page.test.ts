import { expect, test, vi } from "vitest";
import { createEvent } from "../core/events.ts";
import { createAnswerPage } from "./answer-page.ts";

test("a card that was left for its page comes back once, when the window is closed", () => {
  const settingsShown = createEvent<[isShown: boolean]>("test");
  const repaint = vi.fn();
  const present = vi.fn(() => settingsShown.emit(true));
  const showPage = createAnswerPage({ window: { present, settingsShown }, repaint });
  settingsShown.emit(false);
  showPage();
  expect([present.mock.calls, repaint.mock.calls.length]).toEqual([[["edits"]], 0]);
  settingsShown.emit(false);
  settingsShown.emit(false);
  expect(repaint).toHaveBeenCalledTimes(1);
});
