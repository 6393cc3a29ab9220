import { expect, test } from "vitest";
import { prepareScreenRun } from "#dev/test-kit/agent/screen-run.ts";
import type { ScreenControlReply } from "#main/services/gateway/wire.ts";
import { CU_LIMITS } from "./limits.ts";

const usage = { input_tokens: 1, output_tokens: 1, cache_read_tokens: 0, cache_write_tokens: 0 };

test("what the user has answered outlasts a full conversation", async () => {
  let opening = "";
  let turn = 0;
  const run = prepareScreenRun({
    app: "Mail",
    task: "sort my mails into a folder",
    async model({ messages = [] } = {}) {
      opening = JSON.stringify(messages[0]);
      turn++;
      const says = (text: string) => ({ type: "text", text }) as const;
      const content: ScreenControlReply["content"] =
        turn === 1
          ? [says("QUESTION: Which folder should I use?")]
          : turn > CU_LIMITS.segmentImages + 1
            ? [says("DONE: sorted")]
            : [
                says(`Mail ${turn} is next.`),
                { type: "tool_use", id: "1", name: "screenshot", input: {} },
              ];
      return { content, stop: "end", usage };
    },
  });
  run.options.cards.askQuestion = async () => ({ yes: false, words: "the one named Harbour" });
  await run.end();
  expect(opening).toContain("Continue the task from the screenshot below.");
  expect(opening).toContain("the one named Harbour");
});
