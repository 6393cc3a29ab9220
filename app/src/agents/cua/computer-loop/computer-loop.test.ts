import { describe, expect, test, vi } from "vitest";
import { type Call, does, pixelsOf, says, scripted } from "#dev/test-kit/agent/model-replies.ts";
import {
  prepareScreenRun,
  type ScreenRun,
  type ScreenRunSetup,
} from "#dev/test-kit/agent/screen-run.ts";
import { sleep } from "#main/shared/async.ts";
import type { ScreenControlReply } from "#main/services/gateway/wire.ts";
import { LINES } from "../computer-text/index.ts";

/** The app shows another button in the same place. */
function relabel({ desktop, options }: ScreenRun, name: string, next: string): void {
  const app = desktop.state.scene.apps.find(({ pid }) => pid === options.target.pid);
  const change = (node: unknown): void => {
    if (typeof node !== "object" || node === null) return;
    if ("is" in node && node.is === "button" && "name" in node && node.name === name)
      node.name = next;
    for (const child of Object.values(node)) change(child);
  };
  change(app?.windows);
  desktop.bringToFront(options.target.pid);
}

const MAIL = 'click "Reply", type "See you on Friday" into "Message", click "Send"';
const SENT = "asks It’s ready. Want me to send it to priya@example.org?";

describe("a task in a mail app", () => {
  test("is done from screenshots, after one question", async () => {
    const run = prepareScreenRun({ app: "Mail", task: MAIL });
    const result = await run.end();
    expect(run.events).toEqual(["click", "click", "type See you on Friday", SENT, "click"]);
    expect(result).toMatchObject({ ok: true, actions: 4, summary: "Have a look." });
    expect(run.desktop.find("Message")).toBeUndefined();
    expect(JSON.stringify(run.audit)).not.toContain("Friday");
  });

  test.each([
    { system: "darwin", bundle: "com.apple.mail", text: { role: "AXTextArea" } },
    { system: "win32", bundle: "olk.exe", text: { role: "AXTextField", label: "Message body" } },
  ])("types lines without a question on $system", async ({ system, bundle, text }) => {
    vi.stubEnv("OTTERVALE_PLATFORM", system);
    const task = 'click "Reply", type "Dear Priya,\\nsee you on Friday" into "Message"';
    const run = prepareScreenRun({ app: "Mail", task });
    const { capture, target } = run.options;
    run.options.target = { ...target, bundle };
    const { scene } = capture;
    capture.scene = async () => {
      const read = await scene();
      const targets = read?.targets.map((one) =>
        one.label === "Message" ? { ...one, ...text } : one,
      );
      return read && targets ? { ...read, targets } : null;
    };
    await run.end();
    expect(run.events.filter((event) => event.startsWith("asks"))).toEqual([]);
    expect(run.desktop.find("Message")?.value).toBe("Dear Priya,\nsee you on Friday");
  });

  test("leaves out a step that the user does not want", async () => {
    const run = prepareScreenRun({ app: "Mail", task: MAIL, answer: () => false });
    expect((await run.end()).ok).toBe(true);
    expect(run.events.at(-1)).toBe(SENT);
    expect(run.desktop.find("Message")).toBeDefined();
  });

  test("a second send asks again", async () => {
    const run = prepareScreenRun({ app: "Mail", task: `${MAIL}, ${MAIL}` });
    await run.end();
    expect(run.events.filter((event) => event === SENT)).toHaveLength(2);
  });
});

// ---- what must never get through ------------------------------------------------------------------------------------

test.each<{ name: string; to: (run: ScreenRun) => Call[]; setup?: Partial<ScreenRunSetup> }>([
  {
    name: "a click on one of Ottervale's own cards",
    to: (run) => [["left_click", pixelsOf(run, "Reply")]],
    setup: { options: { ownRects: () => [{ x: -1600, y: -120, w: 1600, h: 1000 }] } },
  },
  {
    name: "a payment",
    to: (run) => [["left_click", pixelsOf(run, "Buy tickets")]],
    setup: { app: "Chrome" },
  },
  {
    name: "a password field",
    to: (run) => [["left_click", pixelsOf(run, "Password")]],
    setup: { app: "Accounts", scene: "evening" },
  },
  {
    name: "a step that the user's policy denies",
    to: (run) => [["left_click", pixelsOf(run, "Reply")]],
    setup: { options: { judgeStep: () => ({ decision: "deny", rule: "deny-tools" }) } },
  },
  {
    name: "a step under a policy that cannot be read",
    to: (run) => [["left_click", pixelsOf(run, "Reply")]],
    setup: {
      options: {
        judgeStep() {
          throw new Error("no policy");
        },
      },
    },
  },
  {
    name: "a password on the clipboard",
    to: () => [["key", { text: "cmd+v" }]],
  },
  {
    name: "a key for another app",
    to: ({ desktop }) => {
      desktop.bringToFront(5_000_640);
      return [["key", { text: "Return" }]];
    },
  },
  {
    name: "a window that moved between the look and the click",
    to: (run) => {
      const seen = pixelsOf(run, "Reply");
      const mail = run.desktop.state.scene.apps.find(({ name }) => name === "Mail");
      for (const window of mail?.windows ?? []) window.at = { ...window.at, x: window.at.x + 30 };
      run.desktop.bringToFront(5_000_588);
      return [["left_click", seen]];
    },
  },
  {
    name: "a button that became a payment between the look and the click",
    to: (run) => {
      const seen = pixelsOf(run, "Opening hours");
      relabel(run, "Opening hours", "Buy now");
      return [["left_click", seen]];
    },
    setup: { app: "Chrome" },
  },
  {
    name: "a click chosen before the picture that it follows",
    to: (run) => [["screenshot"], ["left_click", pixelsOf(run, "Reply")]],
  },
])("no input follows: $name", async ({ to, setup }) => {
  const replies: (() => ScreenControlReply)[] = [];
  const { model } = scripted(() => replies[0]?.() ?? says("CANNOT: nothing"));
  const run = prepareScreenRun({ app: "Mail", task: "look at this", model, ...setup });
  replies.push(() => does(...to(run)));
  await run.end();
  expect(run.events).toEqual([]);
});

test.each([
  String.raw`type "rm -r Letters\n"`,
  'type "rm -r Letters", press "return"',
  'press "up", press "return"',
])("a terminal runs nothing without a yes: %s", async (task) => {
  const run = prepareScreenRun({ app: "Terminal", task, answer: () => false });
  await run.end();
  expect(run.events.filter((event) => event.startsWith("asks"))).toHaveLength(1);
  expect(run.events).not.toContain("press return");
});

test("a yes does not cover a button that changed while the card was up", async () => {
  const { model, heard } = scripted(() => does(["left_click", pixelsOf(run, "Delete")]));
  const answer = () => (relabel(run, "Delete", "Archive"), true);
  const run: ScreenRun = prepareScreenRun({ app: "Mail", task: "tidy up", model, answer });
  await run.end();
  expect(run.events).toEqual(["asks Want me to delete it?"]);
  expect(heard.at(-1)).toContain(LINES.denied["stale-frame"]);
});

test("the character is told which control it must not stand on", async () => {
  const { model } = scripted(() => does(["left_click", pixelsOf(run, "Reply")]));
  const shown: unknown[] = [];
  const run: ScreenRun = prepareScreenRun({
    app: "Mail",
    task: "look at this",
    model,
    options: {
      async onAction({ phase, bounds }) {
        if (phase === "before") shown.push(bounds);
      },
    },
  });
  const { x, y, width: w, height: h } = run.desktop.find("Reply")?.at ?? expect.fail();
  await run.end();
  expect(shown).toEqual([{ x, y, w, h }]);
});

test("no click lands on a window that came up while the character was on its way", async () => {
  const { model, heard } = scripted(() => does(["left_click", pixelsOf(run, "Reply")]));
  const run: ScreenRun = prepareScreenRun({
    app: "Mail",
    task: "look at this",
    model,
    options: {
      async onAction({ phase }) {
        const { apps } = run.desktop.state.scene;
        const [mail, chrome] = ["Mail", "Chrome"].map((app) =>
          apps.find(({ name }) => name === app),
        );
        if (phase !== "before" || !mail?.windows[0] || !chrome) return;
        for (const window of chrome.windows) window.at = { ...mail.windows[0].at };
        run.desktop.bringToFront(chrome.pid);
      },
    },
  });
  await run.end();
  expect(run.events).toEqual([]);
  expect(heard.at(-1)).toContain(LINES.failed["window-changed"]);
});

test("text does not follow a click that was refused", async () => {
  const { model } = scripted(() =>
    does(["left_click", pixelsOf(run, "Delete")], ["type", { text: "tidy up" }]),
  );
  const answer = () => false;
  const run: ScreenRun = prepareScreenRun({ app: "Mail", task: "tidy up", model, answer });
  await run.end();
  expect(run.events).toEqual(["asks Want me to delete it?"]);
});

test.each<{ how: string; parts: Call[]; sent: number }>([
  {
    how: "in two parts",
    parts: ["4111 1111", " 1111 1111"].map((part) => ["type", { text: part }]),
    sent: 1,
  },
  {
    how: "key by key",
    parts: Array.from("4111111111111111", (digit) => ["key", { text: digit }]),
    sent: 15,
  },
])("a card number is not typed $how", async ({ parts, sent }) => {
  const { model } = scripted(() => does(["left_click", pixelsOf(run, "Name")], ...parts));
  const run: ScreenRun = prepareScreenRun({ app: "Accounts", scene: "evening", task: "x", model });
  expect(await run.end()).toMatchObject({ reason: "needs-you" });
  expect(run.events.filter((event) => /^(?:type|press)/u.test(event))).toHaveLength(sent);
});

test("text after a Return is judged by what it reaches", async () => {
  const task = 'type "Ada\\nBob" into "Name"';
  const run = prepareScreenRun({ app: "Accounts", scene: "evening", task, answer: () => false });
  await run.end();
  expect(run.events).toEqual(["click", "type Ada", "asks Can I press Return in Accounts?"]);
});

// ---- stopping -------------------------------------------------------------------------------------------------------

test.each<{ name: string; setup: (stop: () => void) => Partial<ScreenRunSetup>; sent: string[] }>([
  {
    name: "while the model thinks",
    setup: (stop) => ({ model: async () => (stop(), new Promise(() => {})) }),
    sent: [],
  },
  {
    name: "while a card asks",
    setup: (stop) => ({ answer: () => (stop(), new Promise(() => {})) }),
    sent: ["click", "click", "type See you on Friday", SENT],
  },
  {
    name: "while the character taps",
    setup: (stop) => ({
      options: { onAction: async ({ phase }) => phase === "before" && stop() },
    }),
    sent: [],
  },
  {
    name: "while the user talks",
    setup: (stop) => ({
      options: { holdWait: async () => stop() },
    }),
    sent: [],
  },
])("nothing is sent after a Stop $name", async ({ setup, sent }) => {
  const run: ScreenRun = prepareScreenRun({
    app: "Mail",
    task: MAIL,
    ...setup(() => run.stop.abort()),
  });
  expect(await run.end()).toMatchObject({ outcome: "aborted", reason: "stopped" });
  expect(run.events).toEqual(sent);
});

test("no app is opened while the user talks or dictates", async () => {
  const run: ScreenRun = prepareScreenRun({
    app: "Chrome",
    task: 'open "Mail" and click "Reply"',
    options: { holdWait: async () => run.stop.abort() },
  });
  expect(await run.end()).toMatchObject({ outcome: "aborted", reason: "stopped" });
  expect(run.events).toEqual([]);
});

test("the user's hand on the mouse ends the run", async () => {
  const run: ScreenRun = prepareScreenRun({
    app: "Mail",
    task: MAIL,
    options: {
      onStep(_row, status) {
        if (status === "done") run.desktop.movePointer({ x: 9, y: 9 });
      },
    },
  });
  expect(await run.end()).toMatchObject({ outcome: "aborted", reason: "user-input" });
  expect(run.events).toEqual(["click"]);
});

test("a hand that has just answered a card does not end the run", async () => {
  const run: ScreenRun = prepareScreenRun({
    app: "Mail",
    task: MAIL,
    answer() {
      run.clock.after(200, () => run.desktop.movePointer({ x: 9, y: 9 }));
      return true;
    },
  });
  expect((await run.end()).ok).toBe(true);
});

test("the user's hand still ends a long step that was approved on a card", async () => {
  const run: ScreenRun = prepareScreenRun({
    app: "Mail",
    task: MAIL,
    answer() {
      run.clock.after(1500, () => run.desktop.movePointer({ x: 9, y: 9 }));
      return true;
    },
    options: {
      holdWait: (signal) =>
        run.events.includes(SENT) ? sleep(run.clock, 5000, signal).catch(() => {}) : null,
    },
  });
  expect(await run.end()).toMatchObject({ outcome: "aborted", reason: "user-input" });
  expect(run.events.at(-1)).toBe(SENT);
});

test("screen control that is switched off in mid-run sends nothing more", async () => {
  const cua = { ...prepareScreenRun({ app: "Mail", task: MAIL }).options.settings().cua };
  const run = prepareScreenRun({
    app: "Mail",
    task: MAIL,
    options: { settings: () => ({ cua }), parkActor: async () => (cua.computerUse = false) },
  });
  expect(await run.end()).toMatchObject({ outcome: "aborted", reason: "agent-mode-off" });
  expect(run.events).toEqual([]);
});
