/*
 * Checks what needs a browser with real layout: where answers stand, how the log scrolls and how
 * pasted text arrives. `ask` plays a whole exchange, and its order matters: `paintQuestion` reads
 * the exchange that `startExchange` opened, and `paintAnswer` shows the finished answer only once
 * `finishExchange` has run.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { openMainWindow } from "#dev/test-kit/page/main-window.chromium.ts";
import "#page/look/tokens.css";
import "#page/look/ui.css";
import "./settings.css";
import "./talk.css";
import { byId, field } from "./elements.ts";
import { finishExchange, startExchange, streamToken } from "./exchanges.ts";
import { showSettingsPage } from "./settings-window/pages.ts";
import { paintAnswer, paintQuestion, startTalkPage } from "./talk-page.ts";

const answerAsk = vi.fn();

beforeEach(() => {
  openMainWindow({
    ov: { sideSet: async () => {}, askBoxShown: () => {}, answerAsk },
  });
  // A fixed size makes twelve long turns overflow the log whatever the size of the browser window.
  Object.assign(byId("settings").style, { width: "760px", height: "520px" });
});

function ask(question: string, answer: string): void {
  startExchange("ask", question);
  paintQuestion();
  streamToken(answer);
  finishExchange();
  paintAnswer();
}
const placeOfAnswer = () =>
  document.querySelector(".talk-turn:last-child .talk-answer")?.getBoundingClientRect() ??
  expect.fail("no answer");
const topOfBox = () => byId("ask-box").getBoundingClientRect().top;

test("each answer stands whole above the box, also once the questions fill the page", () => {
  showSettingsPage("ask");
  const log = document.querySelector(".talk-log");
  ask("Where is the van?", "At the harbour.");
  expect(log?.scrollHeight).toBe(log?.clientHeight);
  for (let i = 0; i < 12; i += 1) {
    ask("Who drives it?", "Solveig drives it. ".repeat(20));
    const { top, bottom } = placeOfAnswer();
    // Without a log the bound is Infinity, so the check fails instead of passing by accident.
    expect(top).toBeGreaterThan(log?.getBoundingClientRect().top ?? Infinity);
    expect(bottom).toBeLessThanOrEqual(topOfBox());
  }
});

test("Ask Moxel opens at the latest answer, also if all were given while another page was shown", async () => {
  showSettingsPage("moxel");
  for (let i = 0; i < 12; i += 1)
    ask("Which month was the best?", "June was your best month. ".repeat(8));
  showSettingsPage("ask");
  // A hidden page can't scroll, so the place is read one frame after the page is shown.
  await new Promise(requestAnimationFrame);
  expect(placeOfAnswer().top).toBeLessThan(topOfBox());
});

test("code that is pasted into the question box keeps its lines", () => {
  startTalkPage(async () => false);
  showSettingsPage("ask");
  field("ask").focus();
  const text = "What does this print?\nfor n in (1, 2):\n    pass\nprint(n)";
  // Goes through the browser's own editing, so the field itself decides what becomes of the line
  // breaks.
  document.execCommand("insertText", false, text);
  document.querySelector<HTMLFormElement>(".talk-ask")?.requestSubmit();
  expect(answerAsk).toHaveBeenCalledExactlyOnceWith({ feature: "ask", text });
});
