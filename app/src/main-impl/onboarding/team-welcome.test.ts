import { expect, test } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createSpeechHold, type Microphone } from "#main/moxel/gates/speech-hold.ts";
import type { Core } from "../core/contract.ts";
import type { Greeting } from "./greeting.ts";
import { wireTeamWelcome } from "./team-welcome.ts";

const folder = testFolder();

test.each<Microphone>(["talk", "dictate", "conversation"])(
  "setup's welcome waits while the microphone is open for %s, and stops when it opens again",
  async (microphone) => {
    const clock = createTestClock();
    const speechHold = createSpeechHold();
    const channels = createTestChannels();
    const told: string[] = [];
    const core = {
      ...channels,
      channels: channels.registry,
      clock,
      speechHold,
      dataFolder: folder(),
      settings: { getSettings: () => ({ teamWelcome: true, onboardingDone: true }) },
      account: { key: () => "ada" },
      quitting: () => false,
      overlays: {
        fleet: {
          residentStarted: () => true,
          ensureMoxelOverlay: () => ({ isDestroyed: () => false }),
          hasLoaded: () => true,
          tellOverlay: (_win: unknown, channel: string) => told.push(channel) > 0,
        },
      },
    } as unknown as Core;
    const greeting = { facts: async () => ({}), greeted() {} } as unknown as Greeting;
    const schedule = wireTeamWelcome(core, greeting);

    speechHold.opened(microphone);
    told.length = 0;
    expect(schedule()).toBe(true);
    await clock.advance(30_000);
    expect(told).toEqual([]);
    speechHold.closed(microphone);
    await clock.advance(1000);
    expect(told).toEqual(["overlay:team-welcome"]);
    speechHold.opened(microphone);
    expect(told.at(-1)).toBe("overlay:team-welcome-stop");
  },
);
