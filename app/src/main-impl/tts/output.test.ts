import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { Core } from "../core/contract.ts";
import { wireOutput } from "./output.ts";

function setUp({ volume = 0 } = {}) {
  const text = `output volume:${volume}, input volume:50, alert volume:100, output muted:false`;
  const clock = createTestClock();
  const clipboard = { text: "" };
  const ask = vi.fn();
  const send = vi.fn();
  const presses: (() => void)[] = [];
  const core = {
    cards: { ask, onButton: (_id: unknown, press: () => void) => presses.push(press) },
    clock,
    send,
    settings: { getSettings: () => ({}) },
    shell: {
      clipboard: {
        readText: async () => clipboard.text,
        writeText: async (words: string) => void (clipboard.text = words),
      },
    },
    state: {},
  };
  const output = wireOutput(core as unknown as Core, {
    outputVolumeRaw: async () => ({ ok: true, text }),
    unmuteOutput: async () => ({ ok: true }),
  });
  return { output, clock, clipboard, ask, send, unmute: () => presses.forEach((press) => press()) };
}

test("with the sound off, an answer never replaces what the user has copied without a word", async () => {
  const { output, clock, clipboard, ask } = setUp();
  await output.tellMuted("Paris is the capital of France.");
  expect([clipboard.text, ask.mock.calls.length]).toEqual(["Paris is the capital of France.", 1]);

  clipboard.text = "12 Elm Street"; // and then the user asks something else
  await clock.advance(20_000);
  await output.tellMuted("Press Command-V to paste it.");
  expect([clipboard.text, ask.mock.calls.length]).toEqual(["Press Command-V to paste it.", 2]);
});

test.each([
  { volume: 0, notices: 1 },
  { volume: 40, notices: 0 },
])("Unmute says so if the volume of $volume keeps Moxel silent", async ({ volume, notices }) => {
  const { output, send, unmute } = setUp({ volume });
  unmute();
  await output.isMuted();
  await new Promise(setImmediate);
  expect(send).toHaveBeenCalledTimes(notices);
});
