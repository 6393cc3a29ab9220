import { expect, test } from "vitest";
import { runDeps, untilEnded } from "#dev/test-kit/agent/run-deps.ts";
import { prepareScreenRun } from "#dev/test-kit/agent/screen-run.ts";
import type { ScreenControlReply } from "#main/services/gateway/wire.ts";
import { computerRun } from "./computer-run.ts";

const usage = { input_tokens: 1, output_tokens: 1, cache_read_tokens: 0, cache_write_tokens: 0 };

/** Carries out a task that the user has approved. `app` is in front. The model makes these calls, one in each reply. */
async function work(
  { task, app, holder }: { task: string; app: string; holder?: number },
  calls: [name: string, input: Record<string, unknown>][],
) {
  const run = prepareScreenRun({ task, app });
  const { options, desktop, events } = run;
  options.computerStep = async () => {
    const call = calls.shift();
    const content: ScreenControlReply["content"] = call
      ? [{ type: "tool_use", id: "1", name: call[0], input: call[1] }]
      : [{ type: "text", text: "DONE: written" }];
    return { content, stop: call ? "tool_use" : "end", usage };
  };
  if (holder) options.verbs.secureInput = async () => ({ ok: true, secure: true });
  const deps = runDeps(run);
  deps.target.holdsSecureInput = async (pid) => pid === holder;
  const started = await computerRun(task, true, null, deps);
  await untilEnded(deps, run);
  return { started, events, front: desktop.state.front?.name };
}

test("a task for another app starts with Chrome in front", async () => {
  const task = "write a letter to Priya in Pages";
  const { started, front } = await work({ task, app: "Chrome" }, [["open", { app: "Pages" }]]);
  expect(started).toMatchObject({ ok: true });
  expect(front).toBe("Pages");
});

test("a run goes on typing while an app in the background holds secure keyboard entry", async () => {
  const task = "write a letter to Priya";
  const { events } = await work({ task, app: "Pages", holder: 4000 }, [
    ["type", { text: "Dear Priya" }],
  ]);
  expect(events).toEqual(["type Dear Priya"]);
});

test("a run leaves an app that takes a password to the user", async () => {
  const setup = { task: "write a letter to Priya", app: "Pages", holder: 701 };
  const { started } = await work(setup, [["type", { text: "Dear Priya" }]]);
  expect(started).toEqual({ ok: false, reason: "needs-you" });
});
