import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createTestSecrets } from "#dev/test-kit/secrets.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import { createNarration } from "./narration.ts";
import type { Pump } from "./pump.ts";

test("with the sound off, a long line of a lesson stays until it can be read", async () => {
  const clock = createTestClock();
  const told: string[] = [];
  const pump: Partial<Pump> = {
    whenQuiet: async () => {},
    playTtsForText: async () => ({ ok: false, reason: "tts-off" }),
    isSpeaking: () => false,
    state: { gen: 1, stoppedGen: 0, unheardGen: 0 },
  };
  const narration = createNarration({
    clock,
    secrets: createTestSecrets(),
    pump: pump as Pump,
    band: { isVoice: false, set: () => {} },
    prefetcher: {
      prefetchNarrateText: () => null,
      takePrefetch: () => null,
      discardPrefetch: () => {},
      discardTurnPrefetches: () => {},
    },
    languageOf: async () => "en",
    isMetered: () => false,
    ended: () => {},
    caption: () => told.push("shown"),
    done: () => told.push("over"),
  });
  const win = { isDestroyed: () => false } as ShellWindow;
  const text =
    "Plants take in light, water and carbon dioxide, and make sugar out of them, while the oxygen " +
    "that is left over leaves through the underside of the leaf.";
  void narration.speakLine({ id: 1, text, lang: null, win, generation: narration.narrateGen() });

  await clock.advance(8000); // 210 words a minute
  expect(told).toEqual(["shown"]);
  await clock.advance(8000);
  expect(told).toEqual(["shown", "over"]);
});
