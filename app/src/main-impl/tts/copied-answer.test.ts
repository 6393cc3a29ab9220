import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { platform } from "#main/platform/index.ts";
import type { Core } from "../core/contract.ts";
import { wireOutput } from "./output.ts";

test("with the sound off, an answer never replaces what the user has copied without a word", async () => {
  const clock = createTestClock();
  const notices: unknown[] = [];
  let copied = "";
  const core = {
    cards: { ask: (card: unknown) => void notices.push(card), onButton() {} },
    clock,
    settings: { getSettings: () => ({}) },
    shell: {
      clipboard: {
        readText: async () => copied,
        writeText: async (text: string) => void (copied = text),
      },
    },
    state: {},
  };
  const output = wireOutput(core as unknown as Core, platform().sound);
  void output.tellMuted("Paris is the capital of France.");
  await expect.poll(() => [copied, notices.length]).toEqual(["Paris is the capital of France.", 1]);

  copied = "12 Elm Street"; // and then the user asks something else
  await clock.advance(20_000);
  void output.tellMuted("Press Command-V to paste it.");
  await expect.poll(() => copied).toBe("Press Command-V to paste it.");
  await expect.poll(() => notices.length, { timeout: 2000 }).toBe(2);
});
