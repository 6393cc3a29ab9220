import { expect, test, vi } from "vitest";
import { deferred } from "#main/shared/async.ts";
import type { Core } from "../core/contract.ts";
import type { Started } from "../dictation/session.ts";
import type { Tts } from "../tts/contract.ts";
import { createDictationChord } from "./dictation-chord.ts";

/** A chord over a surface that remembers its phase. */
function setUp(dictation: Parameters<typeof createDictationChord>[1]) {
  const activities: string[] = [];
  const spoken = vi.fn();
  const core = {
    settings: { getSettings: () => ({ dictationHold: true }) },
    screen: { frontReads: { prewarm() {} } },
    notchHelper: {
      setActivity: (activity: string) => activities.push(activity),
      activity: () => activities.at(-1) ?? "idle",
    },
  } as unknown as Core;
  const tts = {
    speech: { stopTts: spoken, band: {} },
    parts: { releaseThinkingHold() {} },
  } as unknown as Tts;
  const chord = createDictationChord(core, dictation, {
    tts,
    speechHold: { down() {}, up() {}, isDown: () => false } as never,
  });
  return { chord, activities, spoken };
}

test("the shortcut silences Moxel and shows that the microphone is live, until the dictation ends", async () => {
  let end: (() => void) | undefined;
  const { chord, activities, spoken } = setUp({
    dictating: () => end !== undefined,
    startDictation: async (options) => ((end = options?.onStopped), { ok: true }),
    stopDictation: () => end?.(),
  });
  await chord.toggle();
  expect([activities.at(-1), spoken.mock.calls.length]).toEqual(["listening", 1]);
  await chord.toggle();
  expect(activities.at(-1)).toBe("idle");
});

test("a dictation that ends while earlier words are still being typed is no longer shown", async () => {
  const typed = deferred<Started>();
  let isOn = false;
  const { chord, activities } = setUp({
    dictating: () => isOn,
    startDictation: () => ((isOn = true), typed.promise),
    stopDictation: () => (isOn = false),
  });
  void chord.toggle();
  await chord.toggle();
  expect(activities).toEqual(["listening", "idle"]);
  const started = chord.toggle();
  isOn = false; // the microphone is lost
  typed.resolve({ ok: true });
  await started;
  expect(activities.slice(2)).toEqual(["listening", "idle"]);
});

test("a hold whose start fails late does not end the next hold", async () => {
  const starts = [deferred<Started>(), deferred<Started>()];
  const stopped: unknown[] = [];
  let count = 0;
  const { chord, activities } = setUp({
    dictating: () => false,
    startDictation: () => starts[count++]?.promise ?? expect.fail("A third start."),
    stopDictation: (options: unknown) => void stopped.push(options),
  });
  chord.hold();
  chord.release(400);
  chord.hold();
  starts[0]?.resolve({ ok: false, reason: "stopped" });
  await starts[0]?.promise;
  await Promise.resolve();
  expect(activities.at(-1)).toBe("listening");
  chord.release(900);
  expect(stopped).toHaveLength(2);
});
