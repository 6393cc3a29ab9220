import { expect, test, vi } from "vitest";
import { preparePlanRequests } from "#dev/test-kit/agent/plan-requests.ts";
import { runDeps } from "#dev/test-kit/agent/run-deps.ts";
import { prepareScreenRun } from "#dev/test-kit/agent/screen-run.ts";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { registerCuaIpc } from "./index.ts";

/** Registers the agent's channels. The user answers no card. */
function setUp(task = "") {
  const page = createTestChannels();
  const { deps } = preparePlanRequests();
  const run = runDeps(prepareScreenRun({ task, app: "Mail" }));
  const ask = vi.fn(() => new Promise<never>(() => {}));
  const dropQuestion = vi.fn<() => void>();
  const { settings } = deps;
  const macros = {
    get: () => null,
    add: () => expect.fail(),
    list: () => [],
    delete: () => expect.fail(),
  };
  registerCuaIpc({
    ...page,
    channels: page.registry,
    sessions: run.sessions,
    plans: { ...deps, macros, accessibilityOff: () => true },
    computerRun: { ...run, takeRunItApproval: () => false, askConsent: ask, askJobCard: ask },
    computerEnable: { settings, target: run.target, askAgentCard: ask, switchOn() {} },
    dropQuestion,
    tieToAccount: () => () => true,
  });
  return { page, ask, dropQuestion, axReader: run.target.axReader };
}

test.each(["Open the news", "For the next 45 minutes, sort my inbox"])(
  "a newly typed task takes down the card that asks about %j",
  async (task) => {
    const { page, ask, dropQuestion } = setUp(task);
    void page.ask("cua:computer-run", task, true, null);
    await vi.waitUntil(() => ask.mock.calls.length > 0);
    await page.ask("cua:plan-preview", "open my calendar");
    expect(dropQuestion).toHaveBeenCalledOnce(); // or the new task could ask nothing
  },
);

test("an offer of screen control that a newer task overtakes leaves the card to that task", async () => {
  const { page, ask, dropQuestion, axReader } = setUp();
  let readFront = () => {};
  const isRead = new Promise<void>((resolve) => (readFront = resolve));
  const { readFrontmostScene } = axReader;
  axReader.readFrontmostScene = (how) => isRead.then(() => readFrontmostScene(how));
  const offered = page.ask("cua:computer-enable");
  await page.ask("cua:exec-start", "open the news", false);
  readFront();
  expect(await offered).toEqual({ ok: false, reason: "not-approved" });
  expect(ask).not.toHaveBeenCalled();
  expect(dropQuestion).not.toHaveBeenCalled();
});
