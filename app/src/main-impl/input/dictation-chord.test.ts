import { expect, test } from "vitest";
import { deferred } from "#main/shared/async.ts";
import type { Core } from "../core/contract.ts";
import type { Started } from "../dictation/session.ts";
import type { Tts } from "../tts/contract.ts";
import { createDictationChord } from "./dictation-chord.ts";

test("a hold whose start fails late does not end the next hold", async () => {
  const starts = [deferred<Started>(), deferred<Started>()];
  const stopped: unknown[] = [];
  const activities: string[] = [];
  const keys: boolean[] = [];
  const core = {
    settings: { getSettings: () => ({ dictationHold: true }) },
    screen: { frontReads: { prewarm() {} } },
    notchHelper: { setActivity: (activity: string) => activities.push(activity) },
  } as unknown as Core;
  const tts = {
    speech: { stopTts() {}, band: {} },
    parts: { releaseThinkingHold() {} },
  } as unknown as Tts;
  let count = 0;
  const dictation = {
    dictating: () => false,
    startDictation: () => starts[count++]?.promise ?? expect.fail("A third start."),
    stopDictation: (options: unknown) => void stopped.push(options),
  };
  const speechHold = { down() {}, up() {} } as never;
  const chord = createDictationChord(core, dictation, {
    tts,
    speechHold,
    keysMoved: (areDown) => keys.push(areDown),
  });
  chord.hold();
  chord.release(400);
  chord.hold();
  starts[0]?.resolve({ ok: false, reason: "stopped" });
  await starts[0]?.promise;
  await Promise.resolve();
  expect(activities.at(-1)).toBe("listening");
  chord.release(900);
  expect(keys).toEqual([true, false, true, false]);
  expect(stopped).toHaveLength(2);
});
