import { EventEmitter } from "node:events";
import { expect, test } from "vitest";
import { HELPER_CAPS } from "#main/agents/cua/input-helper/caps.ts";
import type { AgentApps } from "#main/moxel/routing/tasks/agent.ts";
import type { Agent } from "./contract.ts";
import type { Core } from "../core/contract.ts";
import { createScreenLane } from "./screen-lane.ts";

test("a task can start after an unlocking that the system didn't report", async () => {
  let idle = "active";
  const powerMonitor = Object.assign(new EventEmitter(), { getSystemIdleState: () => idle });
  const core = {
    shell: { powerMonitor, app: { getName: () => "Ottervale" } },
    settings: { getSettings: () => ({}) },
    models: { createProvider: () => ({ computerUse: { available: true } }) },
    screen: { captureGranted: () => true },
    overlays: {},
  };
  const agent = {
    helper: { caps: async () => ({ ok: true, caps: HELPER_CAPS }) },
    acts: {},
    cards: {},
    talkHold: {},
  };
  const lane = createScreenLane(
    core as unknown as Core,
    agent as unknown as Agent,
    {} as AgentApps,
  );

  idle = "locked";
  powerMonitor.emit("lock-screen");
  expect(await lane.readiness()).toEqual({ available: false, unavailable: "screen-locked" });
  idle = "active";
  expect(await lane.readiness()).toEqual({ available: true });
});
