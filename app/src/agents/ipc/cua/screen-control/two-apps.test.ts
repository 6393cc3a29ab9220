import { expect, test } from "vitest";
import { type RunDeps, runDeps, untilEnded } from "#dev/test-kit/agent/run-deps.ts";
import { prepareScreenRun } from "#dev/test-kit/agent/screen-run.ts";
import type { ComputerRunOptions } from "#main/agents/cua/computer-loop/index.ts";
import { createJob } from "#main/agents/cua/long-job/record.ts";
import { openPermit } from "#main/agents/gates/open-target/index.ts";
import type { ScreenControlReply } from "#main/services/gateway/wire.ts";
import { computerTarget } from "./computer-target.ts";
import { startRun } from "./run-session.ts";

type Reply = string | [name: string, input: object][];
/** Where a thing is in the picture of its display. */
type At = (name: string) => { coordinate: number[] };

const usage = { input_tokens: 1, output_tokens: 1, cache_read_tokens: 0, cache_write_tokens: 0 };

const APPS = [
  { bundle: "com.apple.iwork.pages", name: "Pages" },
  { bundle: "com.apple.mail", name: "Mail" },
];

/** Carries out a task in two apps, of which Pages is in front. `replies`: the model's, in turn. */
async function work(task: string, replies: (Reply | ((at: At) => Reply))[], answer = "") {
  const run = prepareScreenRun({ task, app: "Pages" });
  const { options, clock, desktop, events } = run;
  const { displays } = desktop.state.scene;
  const displayAt = (x: number) =>
    displays.find(({ at }) => x >= at.x && x < at.x + at.width) ?? expect.fail(`nothing at ${x}`);
  const at: At = (name) => {
    const { x, y, width, height } = desktop.find(name)?.at ?? expect.fail(`no ${name}`);
    const shown = displayAt(x).at;
    return { coordinate: [x + width / 2 - shown.x, y + height / 2 - shown.y] };
  };

  /** What each conversation of the run begins with. */
  const openings: string[] = [];
  const computerStep: ComputerRunOptions["computerStep"] = async ({ messages = [] } = {}) => {
    if (messages.length === 1) openings.push(JSON.stringify(messages[0]));
    const next = replies.shift() ?? "DONE: all of it";
    const reply = typeof next === "function" ? next(at) : next;
    const content: ScreenControlReply["content"] =
      typeof reply === "string"
        ? [{ type: "text", text: reply }]
        : reply.map(([name, input], id) => ({
            type: "tool_use",
            id: `${id}`,
            name,
            input: { ...input },
          }));
    return { content, stop: typeof reply === "string" ? "end" : "tool_use", usage };
  };

  const deps: RunDeps = {
    ...runDeps(run),
    hands: {
      ...options,
      cards: { ...options.cards, askQuestion: async () => ({ yes: false, words: answer }) },
    },
    computerStep: () => computerStep,
    openPermitFor: () => null,
  };
  const target = await computerTarget({ pointer: false }, deps.target);
  if ("error" in target) throw new Error(target.error);
  startRun(
    {
      task,
      target,
      hid: false,
      caps: options.caps,
      permit: openPermit(task, { front: target.bundle }),
      runId: "run-1",
      turnId: null,
      meter: deps.meter(),
      job: createJob({ task, apps: APPS, boxMs: 600_000, now: clock.now(), permits: [] }),
    },
    deps,
  );
  await untilEnded(deps, run);
  return { desktop, events, openings };
}

const TASK = "copy the first paragraph of my letter in Pages into the message in Mail";

test("what was copied in one app can be pasted in the other", async () => {
  const { desktop } = await work(TASK, [
    (at) => [["triple_click", at("Document")]],
    [["key", { text: "cmd+c" }]],
    "SWITCH: Mail",
    (at) => [["left_click", at("Reply")]],
    [["screenshot", {}]],
    (at) => [["left_click", at("Message")]],
    [["key", { text: "cmd+v" }]],
  ]);
  const paragraphs = desktop.find("Document")?.value?.split("\n");
  expect(paragraphs).toContain(desktop.find("Message")?.value);
});

test("an app that the task has moved to is not called missing from the front", async () => {
  const { openings } = await work(TASK, ["SWITCH: Mail"]);
  expect(openings).toHaveLength(2);
  expect(openings[1]).not.toContain("is not in front yet");
});

test("what the user has answered is still known in the other app", async () => {
  const question = "QUESTION: Which paragraph do you mean?";
  const { openings } = await work(TASK, [question, "SWITCH: Mail"], "the one about Tom");
  expect(openings.at(-1)).toContain("the one about Tom");
});

test("a message that was sent is still known after two changes of apps", async () => {
  const { openings } = await work(TASK, [
    "SWITCH: Mail",
    (at) => [["left_click", at("Reply")]],
    [["screenshot", {}]],
    (at) => [["left_click", at("Message")]],
    [["type", { text: "See you on Friday" }]],
    (at) => [["left_click", at("Send")]],
    "SWITCH: Pages",
    (at) => [["left_click", at("Document")]],
    "SWITCH: Mail",
  ]);
  expect(openings).toHaveLength(4);
  for (const opening of openings.slice(2)) expect(opening).toContain("Click “Send” — done");
});
