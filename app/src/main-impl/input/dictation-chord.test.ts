import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { TALK_TAP_MAX_MS } from "#main/app/gates/talk-tap.ts";
import { createSpeechHold } from "#main/moxel/gates/speech-hold.ts";
import { deferred } from "#main/shared/async.ts";
import type { Core } from "../core/contract.ts";
import type { Started } from "../dictation/session.ts";
import type { Tts } from "../tts/contract.ts";
import { createDictationChord } from "./dictation-chord.ts";

/** A chord over a surface that remembers its phase. */
function setUp(dictation: Parameters<typeof createDictationChord>[1]) {
  const activities: string[] = [];
  const clock = createTestClock();
  const ahead: string[] = [];
  const core = {
    clock,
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
  const mic = { listenAhead: () => ahead.push("open"), forgetAhead: () => ahead.push("closed") };
  const chord = createDictationChord(core, dictation, tts, mic);
  async function press(): Promise<void> {
    chord.hold();
    await clock.advance(TALK_TAP_MAX_MS);
  }
  return { chord, activities, press, clock, ahead, speechHold: core.speechHold };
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
  const { chord, activities, press } = setUp({
    dictating: () => false,
    startDictation: () => starts[count++]?.promise ?? expect.fail("A third start."),
    stopDictation: (options: unknown) => void stopped.push(options),
  });
  await press();
  chord.release(400);
  await press();
  starts[0]?.resolve({ ok: false, reason: "stopped" });
  await starts[0]?.promise;
  await Promise.resolve();
  expect(activities.at(-1)).toBe("listening");
  chord.release(900);
  expect(stopped).toHaveLength(2);
});

test("keys that are part of another shortcut neither start a dictation nor silence Moxel", async () => {
  const { chord, activities, clock, ahead, speechHold } = setUp({
    dictating: () => false,
    startDictation: () => expect.fail("It started."),
    stopDictation: () => expect.fail("It stopped."),
  });
  chord.hold();
  expect([ahead, speechHold.isUserSpeaking()]).toEqual([["open"], false]);
  await clock.advance(TALK_TAP_MAX_MS - 1);
  chord.release(TALK_TAP_MAX_MS - 1);
  await clock.advance(1000);
  expect([ahead, activities]).toEqual([["open", "closed"], []]);
});
