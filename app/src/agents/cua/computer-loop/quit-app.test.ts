import { expect, test } from "vitest";
import { prepareScreenRun } from "#dev/test-kit/agent/screen-run.ts";
import type { ScreenControlReply } from "#main/services/gateway/wire.ts";

const usage = { input_tokens: 1, output_tokens: 1, cache_read_tokens: 0, cache_write_tokens: 0 };

test("an app that the user wanted closed is not opened again", async () => {
  const replies: ScreenControlReply["content"][] = [
    [{ type: "tool_use", id: "1", name: "key", input: { text: "cmd+q" } }],
    [{ type: "tool_use", id: "1", name: "screenshot", input: {} }],
    [{ type: "text", text: "DONE: Pages is closed." }],
  ];
  const run = prepareScreenRun({
    app: "Pages",
    task: "quit Pages",
    model: async () => ({ content: replies.shift() ?? [], stop: "end", usage }),
    answer: (card) => !card.startsWith("Carry on"),
  });
  const { options, desktop, events } = run;
  const { target, verbs, capture } = options;
  const { windows } = capture;
  let isRunning = true;
  const { press } = verbs;
  verbs.press = async (args) => {
    const done = await press(args);
    isRunning = false;
    desktop.bringToFront(640);
    return done;
  };
  capture.windows = async () =>
    ((await windows()) ?? []).filter(({ pid }) => isRunning || pid !== target.pid);
  // The system starts an app that it is asked to bring forward. It is another process then.
  options.refront = async () => {
    events.push("opens Pages");
    return true;
  };
  await run.end();
  expect(events).toEqual(["asks Can I press ⌘Q in Pages?", "press cmd+q"]);
});
