/*
 * Lays the Ask page out in a real browser with its stylesheets and measures where the answers
 * land. Exchanges are run and painted by direct calls, so no answer comes through the bridge. The
 * layout is checked with room to spare and again after many long answers.
 */
import { expect, test } from "vitest";
import { openMainWindow } from "#dev/test-kit/page/main-window.chromium.ts";
import "#page/look/tokens.css";
import "#page/look/ui.css";
import "./settings.css";
import "./talk.css";
import { byId } from "./elements.ts";
import { finishExchange, startExchange, streamToken } from "./exchanges.ts";
import { showSettingsPage } from "./settings-window/pages.ts";
import { paintAnswer, paintQuestion } from "./talk-page.ts";

function ask(question: string, answer: string): void {
  startExchange("ask", question);
  paintQuestion();
  streamToken(answer);
  finishExchange();
  paintAnswer();
}

test("each answer stands whole above the box, also once the questions fill the page", () => {
  openMainWindow({ ov: { sideSet: async () => {}, askBoxShown: () => {} } });
  showSettingsPage("ask");
  Object.assign(byId("settings").style, { width: "760px", height: "520px" });
  const log = document.querySelector(".talk-log");
  const box = byId("ask-box");

  ask("Where is the van?", "At the harbour.");
  // One short exchange must leave nothing to scroll: equal heights mean that the log has not
  // overflowed.
  expect(log?.scrollHeight).toBe(log?.clientHeight);
  for (let i = 0; i < 12; i += 1) {
    ask("Who drives it?", "Solveig drives it. ".repeat(20));
    const answer = document.querySelector(".talk-turn:last-child .talk-answer");
    const { top, bottom } = answer?.getBoundingClientRect() ?? new DOMRect();
    // Without a log the bound is Infinity, which no top exceeds, so the test fails rather than
    // passing on nothing.
    expect(top).toBeGreaterThan(log?.getBoundingClientRect().top ?? Infinity);
    expect(bottom).toBeLessThanOrEqual(box.getBoundingClientRect().top);
  }
});
