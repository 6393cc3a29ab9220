import { expect, test } from "vitest";
import type { AxSelection } from "#main/screen/ax/reader/types.ts";
import { classifyTalkIntent } from "../talk-intent/index.ts";
import { turnSourcesStep } from "./turn-selection.ts";

test.each([
  ["How do I make this text bold?", "guide"],
  ["Show me how to centre this line", "guide"],
  ["How do I reply to this email?", "guide"],
  ["Where is the bold button for this text?", "point"],
  ["Mark this email as read", "task"],
  ["Delete this sentence because it is too long", "task"],
  ["What does this message mean?", "general"],
  ["Translate this message", "general"], // from the selected text, though it is shaped like a task
])("“%s” keeps its lane while text is selected: %s", async (words, lane) => {
  const app = "com.microsoft.Word";
  const selection = Promise.resolve<AxSelection>({
    available: true,
    granted: true,
    app,
    pid: 7,
    text: "The otter swims across the river.",
    truncated: false,
    secure: false,
    source: "selected-text",
    role: "AXTextArea",
  });
  const step = await turnSourcesStep(
    {
      question: { words, work: { selection } },
      intent: classifyTalkIntent(words, { app }),
      app,
    },
    {
      sayTurnLine() {},
      holdAt: () => 0,
      isLive: () => true,
      scene: () => null,
      isRewriteCandidate: () => false,
      folderStep: async ({ intent }) => ({ intent }),
    },
  );
  expect(step.intent.intent).toBe(lane);
});
