import { expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { type CuaIpcDeps, registerCuaIpc } from "./index.ts";

test.each(["Open the news", "For the next 45 minutes, sort my inbox"])(
  "a newly typed task takes down the card that asks about %j",
  async (task) => {
    const page = createTestChannels();
    const asked = vi.fn(() => new Promise<never>(() => {}));
    const dropQuestion = vi.fn();
    const read = { granted: true, available: true, pid: 7, app: "com.apple.mail", appName: "Mail" };
    const settings = () => ({ cua: { enabled: true, computerUse: true } });
    const sessions = { inputBusy: () => false };
    registerCuaIpc({
      ...page,
      channels: page.registry,
      sessions,
      plans: { settings, sessions, cards: {}, tape: {}, accessibilityOff: () => true },
      computerRun: {
        settings,
        sessions,
        telling: {},
        journal: {},
        hands: { clock: createTestClock() },
        readiness: async () => ({ available: true }),
        readCaps: async () => [],
        target: {
          axReader: { readFrontmostScene: async () => ({ ...read, windowBounds: null }) },
          isSelfApp: () => false,
          holdsSecureInput: async () => false,
          displayOf: () => ({ id: 1 }),
        },
        takeWithdrawal: () => false,
        takeRunItApproval: () => false,
        takeJobApproval: () => false,
        openPermitFor: () => null,
        askConsent: asked,
        askJobCard: asked,
      },
      computerEnable: {},
      dropQuestion,
      tieToAccount: () => () => true,
    } as unknown as CuaIpcDeps);
    void page.ask("cua:computer-run", task, true, null);
    await vi.waitUntil(() => asked.mock.calls.length > 0);
    await page.ask("cua:plan-preview", "open my calendar");
    expect(dropQuestion).toHaveBeenCalledOnce(); // or the new task could ask nothing
  },
);
