import { expect, test, vi } from "vitest";
import { openMainWindow } from "#dev/test-kit/page/main-window.chromium.ts";
import { startTalkPage } from "./talk-page.ts";

test("code that is pasted into the question box keeps its lines", () => {
  const answerAsk = vi.fn();
  openMainWindow({ ov: { on: () => {}, answerAsk } });
  startTalkPage(async () => false);

  const field = document.querySelector<HTMLElement>("#ask");
  document.querySelector<HTMLElement>("#page-ask")?.removeAttribute("hidden");
  field?.focus();
  const text = "What does this print?\nfor n in (1, 2):\n    pass\nprint(n)";
  document.execCommand("insertText", false, text);
  document.querySelector<HTMLFormElement>(".talk-ask")?.requestSubmit();
  expect(answerAsk).toHaveBeenCalledExactlyOnceWith({ feature: "ask", text });
});
