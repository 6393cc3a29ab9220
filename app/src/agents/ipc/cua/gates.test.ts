import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { createExecSessions, type RunControls } from "#main/agents/cua/exec-session/index.ts";
import { ARM_ENV } from "#main/agents/cua/input-helper/index.ts";
import { CUA_ON } from "#dev/test-kit/agent/screen-run.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { gateTask, isChromiumBrowser } from "./gates.ts";
import { createKillSwitch } from "./kill-switch.ts";

test.each([
  { cua: { enabled: false, computerUse: false }, consent: false, reason: "cua-disabled" },
  { cua: { computerUse: false }, consent: false, reason: "off" },
  { consent: "true", task: "", reason: "no-consent" },
  { task: "  ", reason: "bad-task" },
  { task: ["tidy"], reason: "bad-task" },
  { task: "x".repeat(501), reason: "task-too-long" },
  { busy: true, reason: "agent-busy" },
])("a request is refused with $reason", ({ cua, consent = true, task = "tidy", busy, reason }) => {
  const deps = {
    settings: () => ({ cua: { ...CUA_ON, ...cua } }),
    sessions: { inputBusy: () => busy === true },
  };
  expect(gateTask({ task, consent }, ["computerUse", "off"], deps)).toEqual({ ok: false, reason });
});

test.each([
  ["com.google.Chrome", true],
  ["msedge.exe", true],
  ["com.apple.Safari", false],
  ["Firefox", false],
  ["Research", false],
])("%s shows its pages with Chromium: %s", (app, isChromium) => {
  expect(isChromiumBrowser(app)).toBe(isChromium);
});

test("switching the agent off disarms the helper and stops its runs; screen control stops alone", async () => {
  const cua = { ...CUA_ON };
  const env: Record<string, string | undefined> = {};
  const sessions = createExecSessions({ clock: createTestClock(), stopTyping: () => 0 });
  const revokePlanApprovals = vi.fn<() => void>();
  const killSwitch = createKillSwitch({
    settings: () => ({ cua }),
    sessions,
    revokePlanApprovals,
    releaseHeld: async () => true,
    env,
  });
  const untilStopped = async (_plan: unknown, { signal }: RunControls): Promise<null> => {
    while (!signal.aborted) await nextTurn();
    return null;
  };
  const start = (kind: "plan" | "computer") =>
    sessions.startSession([], [], untilStopped, { kind });

  killSwitch.cuaSyncEnv();
  expect(env[ARM_ENV]).toBe("1");
  const plan = start("plan");
  cua.computerUse = false;
  killSwitch.onAgentModeChanged();
  expect([plan?.status, env[ARM_ENV], revokePlanApprovals.mock.calls.length]).toEqual([
    "running",
    "1",
    0,
  ]);
  cua.enabled = false;
  killSwitch.onAgentModeChanged();
  expect([plan?.status, ARM_ENV in env, revokePlanApprovals.mock.calls.length]).toEqual([
    "vetoed",
    false,
    1,
  ]);
  await plan?.done();

  Object.assign(cua, CUA_ON);
  const computer = start("computer");
  cua.computerUse = false;
  killSwitch.onAgentModeChanged();
  expect(computer?.status).toBe("vetoed");
});
