import { expect, test } from "vitest";
import { prepareScreenRun } from "#dev/test-kit/agent/screen-run.ts";
import type { ScreenControlReply } from "#main/services/gateway/wire.ts";

const usage = { input_tokens: 1, output_tokens: 1, cache_read_tokens: 0, cache_write_tokens: 0 };

const LOOK = { name: "screenshot", input: {} };
const OPEN = { name: "open", input: { app: "Pages" } };

test.each([
  { name: "after the next look, so that the model opens it again", ms: 1000, calls: [LOOK, OPEN] },
  { name: "before the next look", ms: 100, calls: [LOOK] },
])("an app that comes forward late is worked in: $name", async ({ ms, calls }) => {
  const replies: ScreenControlReply["content"][] = [
    ...[OPEN, ...calls].map((call) => [{ type: "tool_use" as const, id: "1", ...call }]),
    [{ type: "text", text: "DONE: written" }],
  ];
  const run = prepareScreenRun({
    app: "Mail",
    task: "plan the garden day on Friday at 3",
    model: async () => ({ content: replies.shift() ?? [], stop: "end", usage }),
  });
  const { desktop, clock, options } = run;
  const { retarget, target } = options;
  let isStarted = false;
  options.retarget = async (wanted) => {
    if (isStarted) return retarget(wanted);
    desktop.bringToFront(target.pid); // the other app has no window yet
    isStarted = true;
    clock.after(ms, () => void desktop.bringToFront(701));
    return { ok: false, reason: "not-front" };
  };
  expect(await run.end()).toMatchObject({ ok: true, target: { app: "Pages" } });
  expect(desktop.state.front?.name).toBe("Pages");
});
