import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, test } from "vitest";
import { prepareScreenRun } from "#dev/test-kit/agent/screen-run.ts";
import { createExecSessions } from "#main/agents/cua/exec-session/index.ts";
import { createRunMeter } from "#main/agents/cua/run-meter.ts";
import { sameApp } from "#main/agents/gates/open-target/index.ts";
import type { ScreenControlReply } from "#main/services/gateway/wire.ts";
import { computerRun } from "./computer-run.ts";

const usage = { input_tokens: 1, output_tokens: 1, cache_read_tokens: 0, cache_write_tokens: 0 };

/** Carries out a task that the user has approved. `app` is in front. The model makes these calls, one in each reply. */
async function work(
  { task, app, holder }: { task: string; app: string; holder?: number },
  calls: [name: string, input: Record<string, unknown>][],
) {
  const { options, clock, desktop, events } = prepareScreenRun({ task, app });
  const { displays, apps } = desktop.state.scene;
  const bring = (named: string): boolean => {
    const found = apps.find(({ name, ids }) => sameApp(name, named) || sameApp(ids.mac, named));
    if (found) desktop.bringToFront(found.pid);
    return found !== undefined;
  };
  const sessions = createExecSessions({ clock, stopTyping: () => 0 });
  const model = async () => {
    const call = calls.shift();
    const content: ScreenControlReply["content"] = call
      ? [{ type: "tool_use", id: "1", name: call[0], input: call[1] }]
      : [{ type: "text", text: "DONE: written" }];
    return { content, stop: call ? "tool_use" : "end", usage } as const;
  };
  if (holder) options.verbs.secureInput = async () => ({ ok: true, secure: true });
  const started = await computerRun(task, true, null, {
    settings: options.settings,
    sessions,
    target: {
      axReader: {
        readFrontmostScene: async () =>
          (await options.capture.scene()) ?? expect.fail("Nothing is in front."),
        readFrontmost: () => expect.fail("The scene was read."),
      },
      isSelfApp: () => false,
      holdsSecureInput: async (pid) => pid === holder,
      displayOf(window) {
        const { id, at, scale } =
          displays.find(
            ({ at: { x, width } }) => window && window.x >= x && window.x < x + width,
          ) ?? expect.fail("The window is on no display.");
        const bounds = { x: at.x, y: at.y, w: at.width, h: at.height };
        return { id, bounds, scaleFactor: scale, label: "", menuBarHeight: 24 };
      },
    },
    hands: options,
    readCaps: async () => options.caps,
    readiness: async () => ({ available: true }),
    pointerReady: () => false,
    createPointerHold: () => expect.fail("The run takes no pointer."),
    takeRunItApproval: () => true,
    takeWithdrawal: () => false,
    askConsent: async () => true,
    cuaSyncEnv() {},
    meter: () => createRunMeter(null, { kind: "computer", clock }),
    computerStep: () => model,
    startHands: () => ({ policy: null, runnerRun: options.runnerRun, judgeStep: () => null }),
    openPermitFor: () => options.permit,
    passages: () => undefined,
    takeProgress: () => undefined,
    guide: () => "",
    tape: { followSession: () => () => {} },
    freeCorner: () => "br",
    notice() {},
    telling: { tellEnd() {} },
    ended() {},
    apps: { resolveApp: async () => null, activateApp: async (id) => bring(id) },
    journal: { save: () => ({ ok: true }), load: () => null },
    takeJobApproval: () => false,
    askJobCard: async () => ({ yes: true, permits: [] }),
    askJob: async () => false,
    isQuitting: () => false,
  });
  while (sessions.inputBusy()) {
    await nextTurn();
    await clock.advance(50);
  }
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
