import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, test } from "vitest";
import { prepareScreenRun } from "#dev/test-kit/agent/screen-run.ts";
import type { ComputerRunOptions } from "#main/agents/cua/computer-loop/index.ts";
import { createExecSessions } from "#main/agents/cua/exec-session/index.ts";
import { createJob } from "#main/agents/cua/long-job/record.ts";
import { createRunMeter } from "#main/agents/cua/run-meter.ts";
import { openPermit } from "#main/agents/gates/open-target/index.ts";
import type { ScreenControlReply } from "#main/services/gateway/wire.ts";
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
  const { options, clock, desktop, events } = prepareScreenRun({ task, app: "Pages" });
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

  const sessions = createExecSessions({ clock, stopTyping: () => 0 });
  const meter = () => createRunMeter(null, { kind: "computer", clock });
  const displayOf = (x: number) => {
    const { id, at: box, scale } = displayAt(x);
    const bounds = { x: box.x, y: box.y, w: box.width, h: box.height };
    return { id, bounds, scaleFactor: scale, label: "", menuBarHeight: 24 };
  };
  const display = displayOf(desktop.find("Document")?.at.x ?? 0);
  const job = createJob({ task, apps: APPS, boxMs: 600_000, now: clock.now(), permits: [] });
  const { bundle: front } = options.target;
  startRun(
    {
      task,
      target: { ...options.target, displayId: display.id, display, windowBounds: null },
      hid: false,
      caps: options.caps,
      permit: openPermit(task, { front }),
      runId: "run-1",
      turnId: null,
      meter: meter(),
      job,
    },
    {
      sessions,
      target: {
        axReader: {
          readFrontmostScene: async () =>
            (await options.capture.scene()) ?? expect.fail("Nothing is in front."),
          readFrontmost: () => expect.fail("The scene was read."),
        },
        isSelfApp: () => false,
        holdsSecureInput: async () => false,
        displayOf: (window) => displayOf(window?.x ?? 0),
      },
      hands: {
        ...options,
        cards: { ...options.cards, askQuestion: async () => ({ yes: false, words: answer }) },
      },
      createPointerHold: () => expect.fail("The run takes no pointer."),
      meter,
      computerStep: () => computerStep,
      startHands: () => ({ policy: null, runnerRun: options.runnerRun, judgeStep: () => null }),
      openPermitFor: () => null,
      passages: () => undefined,
      takeProgress: () => undefined,
      guide: () => "",
      tape: { followSession: () => () => {} },
      freeCorner: () => "br",
      notice() {},
      telling: { tellEnd() {} },
      ended() {},
      apps: {
        resolveApp: async () => null,
        async activateApp(id) {
          const app = desktop.state.scene.apps.find(({ ids }) => ids.mac.toLowerCase() === id);
          if (app) desktop.bringToFront(app.pid);
          return app !== undefined;
        },
      },
      journal: { save: () => ({ ok: true }), load: () => null },
      askJob: async () => false,
      isQuitting: () => false,
    },
  );
  while (sessions.inputBusy()) {
    await nextTurn();
    await clock.advance(50);
  }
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
