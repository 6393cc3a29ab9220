import { expect, test } from "vitest";
import { createSpeechHold } from "#main/moxel/gates/speech-hold.ts";
import { deferred } from "#main/shared/async.ts";
import type { Core } from "../core/contract.ts";
import type { Started } from "../dictation/session.ts";
import type { Tts } from "../tts/contract.ts";
import { createDictationChord } from "./dictation-chord.ts";

/** A chord over a surface that remembers its phase. */
function setUp(dictation: Parameters<typeof createDictationChord>[1]) {
  const activities: string[] = [];
  const core = {
    settings: { getSettings: () => ({ dictationHold: true }) },
    screen: { frontReads: { prewarm() {} } },
    notchHelper: {
      setActivity: (activity: string) => activities.push(activity),
      activity: () => activities.at(-1) ?? "idle",
    },
    speechHold: createSpeechHold(),
  } as unknown as Core;
  const tts = {
    speech: { band: {} },
    parts: { releaseThinkingHold() {} },
  } as unknown as Tts;
  return { chord: createDictationChord(core, dictation, tts), activities };
}

test("the shortcut shows that the microphone is live, until the dictation ends", async () => {
  let end: (() => void) | undefined;
  const { chord, activities } = setUp({
    dictating: () => end !== undefined,
    startDictation: async (options) => ((end = options?.onStopped), { ok: true }),
    stopDictation: () => end?.(),
  });
  await chord.toggle();
  expect(activities.at(-1)).toBe("listening");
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
