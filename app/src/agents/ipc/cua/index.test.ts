import { expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { type CuaIpcDeps, registerCuaIpc } from "./index.ts";

test("an offer of screen control that a newer task overtakes leaves the card to that task", async () => {
  const page = createTestChannels();
  let front = (_read: object) => {};
  const askAgentCard = vi.fn(async () => true);
  const settings = () => ({ cua: { enabled: true, computerUse: false, background: false } });
  registerCuaIpc({
    ...page,
    channels: page.registry,
    plans: { settings, sessions: {}, cards: {}, tape: {} },
    computerRun: {},
    computerEnable: {
      settings,
      askAgentCard,
      switchOn() {},
      target: { axReader: { readFrontmostScene: () => new Promise((read) => (front = read)) } },
    },
    dropQuestion: () => expect.fail("No card is up yet."),
    tieToAccount: () => () => true,
  } as unknown as CuaIpcDeps);
  const offered = page.ask("cua:computer-enable");
  await page.ask("cua:exec-start", "open the news", true);
  front({ available: true, granted: false });
  expect(await offered).toEqual({ ok: false, reason: "not-approved" });
  expect(askAgentCard).not.toHaveBeenCalled();
});
