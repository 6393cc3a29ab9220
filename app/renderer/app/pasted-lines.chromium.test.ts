import { expect, test, vi } from "vitest";
import type { MainSurfaces } from "#page/bridges.ts";
import markup from "../index.html?raw";
import { startTalkPage } from "./talk-page.ts";

test("code that is pasted into the question box keeps its lines", () => {
  document.body.innerHTML = markup.slice(markup.indexOf("<div"), markup.indexOf("<script"));
  const answerAsk = vi.fn();
  Object.assign(window, { ov: { on: () => {}, answerAsk } } as unknown as MainSurfaces);
  startTalkPage(async () => false);

  const field = document.querySelector<HTMLElement>("#ask");
  document.querySelector<HTMLElement>("#page-ask")?.removeAttribute("hidden");
  field?.focus();
  const text = "What does this print?\nfor n in (1, 2):\n    pass\nprint(n)";
  document.execCommand("insertText", false, text);
  document.querySelector<HTMLFormElement>(".talk-ask")?.requestSubmit();
  expect(answerAsk).toHaveBeenCalledExactlyOnceWith({ feature: "ask", text });
});
