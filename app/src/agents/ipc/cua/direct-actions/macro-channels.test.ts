import { expect, test } from "vitest";
import { preparePlanRequests, SAVE, TASK } from "#dev/test-kit/agent/plan-requests.ts";
import { type MacroStore, sanitizeSteps } from "#main/agents/cua/plans/macros.ts";
import { macroRun, macroSave } from "./macro-channels.ts";

test("a macro's words with a password in them reach no model, and are not saved", async () => {
  const { deps } = preparePlanRequests();
  const macros = { add: () => expect.fail("It was saved.") } as unknown as MacroStore;
  const provider = () => expect.fail("A model was asked.");
  const words = "type my password hunter2 into the login field";
  expect(await macroSave("Sign in", words, { ...deps, provider, macros })).toMatchObject({
    ok: false,
    reason: "needs-you",
  });
});

test("a macro is replayed only in the app that it was taught in", async () => {
  const { deps, finish, desktop, events } = preparePlanRequests();
  const replay = (app: string) => {
    const macro = { id: "m", v: 1, name: "", task: TASK, app, createdAt: "" } as const;
    const macros: MacroStore = {
      get: () => ({ ...macro, steps: sanitizeSteps(SAVE) }),
      add: () => expect.fail(),
      list: () => [],
      delete: () => expect.fail(),
    };
    return finish(macroRun("m", true, { ...deps, macros }));
  };
  expect(await replay("com.apple.mail")).toEqual({ ok: false, reason: "target-changed" });
  expect(events).toEqual([]);
  expect(await replay((await deps.readFront()).app)).toMatchObject({ ok: true });
  expect(desktop.find("Saved. Your card comes by post.")).toBeDefined();
});
