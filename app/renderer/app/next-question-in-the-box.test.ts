import { expect, test, vi } from "vitest";
import { openMainWindow } from "#dev/test-kit/page/main-window.chromium.ts";
import { byId, field } from "./elements.ts";
import { startTypedAnswers } from "./listeners/typed-answer.ts";
import { startTalkPage } from "./talk-page.ts";

test("a drawn answer closes the window only where the user waits for it", async () => {
  const listeners = new Map<string, (payload: unknown) => void>();
  const sideSet = vi.fn(async () => {});
  const ov = {
    on: (channel: string, listener: (payload: unknown) => void) => listeners.set(channel, listener),
    askBoxShown: () => {},
    sideSet,
  };
  openMainWindow({ ov });
  startTypedAnswers();
  startTalkPage(async () => false);

  const answerOver = (page: string, next: string) => {
    for (const id of ["page-ask", "page-notes"]) byId(id).hidden = id !== page;
    field("ask").value = next;
    listeners.get("answer:start")?.({ feature: "ask", userMoxel: "Where is it?" });
    listeners.get("answer:done")?.({ text: "```moxel\n[TARGET:n1:Share]\n```\nPress Share." });
  };
  answerOver("page-notes", "");
  answerOver("page-ask", "and how do I print i");
  answerOver("page-ask", "");
  await vi.waitFor(() => expect(sideSet).toHaveBeenCalled());
  expect(sideSet).toHaveBeenCalledOnce();
});
