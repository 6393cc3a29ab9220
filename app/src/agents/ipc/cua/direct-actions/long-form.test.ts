import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, test } from "vitest";
import { preparePlanRun } from "#dev/test-kit/agent/plan-run.ts";
import { createExecSessions } from "#main/agents/cua/exec-session/index.ts";
import type { PlanRunDeps } from "../plans/plan-run.ts";
import { formFill } from "./form-fill.ts";

const FIELDS = ["First name", "Last name", "Street", "City", "Country", "Company", "Title"];

test.each([6, 7])("a form of %i named fields is filled", async (count) => {
  const { clock, runner, verbs, ax } = preparePlanRun({ app: "Accounts" });
  const sessions = createExecSessions({ clock, stopTyping() {} });
  const names = FIELDS.slice(0, count);
  const bounds = { x: 10, y: 10, w: 100, h: 20 };
  const targets = names.map((label) => ({ label, role: "AXTextField", enabled: true, bounds }));
  const read = { available: true, granted: true, app: "com.example.accounts", pid: 655, targets };
  const words = names.map((name) => `set the ${name} to Oak`).join(" and ");
  await formFill(words, true, {
    settings: () => ({ cua: { enabled: true, formFill: true, strictIdentity: false } }),
    sessions,
    clock,
    runner,
    verbs,
    onAction: null,
    readFront: async () => read,
    isSelfApp: () => false,
    helper: { windows: async () => ({ ok: false }) },
    axReader: ax,
    holdsSecureInput: async () => false,
    ownPids: () => [99],
    cuaSyncEnv() {},
    policy: () => ({ evaluate: () => ({ decision: "allow", rule: "allow-tools" }) }),
    cards: {},
    tape: { followSession: () => () => {} },
    holdWait: () => null,
    audit: { write: () => true },
  } as unknown as PlanRunDeps);
  while (sessions.inputBusy()) {
    await nextTurn();
    await clock.advance(50);
  }
  const [session] = sessions.listSessions();
  expect(session?.result?.results?.at(-1)?.reason).not.toBe("too-many-steps");
});
