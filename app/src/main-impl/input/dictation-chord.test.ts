import { expect, test } from "vitest";
import { HOLD_WORDS } from "#main/moxel/talk/hold/hold-words.ts";
import { deferred } from "#main/shared/async.ts";
import type { Core } from "../core/contract.ts";
import type { Dictation, Started } from "../dictation/session.ts";
import type { Tts } from "../tts/contract.ts";
import { createDictationChord } from "./dictation-chord.ts";

function setUp(dictation: Pick<Dictation, "startDictation" | "stopDictation">) {
  const activities: string[] = [];
  const keys: boolean[] = [];
  const notices: unknown[] = [];
  const core = {
    settings: { getSettings: () => ({ dictationHold: true }) },
    screen: { frontReads: { prewarm() {} } },
    notchHelper: { setActivity: (activity: string) => activities.push(activity) },
    send: (_channel: string, notice: unknown) => notices.push(notice),
  } as unknown as Core;
  const tts = {
    speech: { stopTts() {}, band: {} },
    parts: { releaseThinkingHold() {} },
  } as unknown as Tts;
  const chord = createDictationChord(
    core,
    { dictating: () => false, ...dictation },
    {
      tts,
      speechHold: { down() {}, up() {} } as never,
      keysMoved: (areDown) => keys.push(areDown),
    },
  );
  return { chord, activities, keys, notices };
}

test("a hold whose start fails late does not end the next hold", async () => {
  const starts = [deferred<Started>(), deferred<Started>()];
  const stopped: unknown[] = [];
  let count = 0;
  const { chord, activities, keys } = setUp({
    startDictation: () => starts[count++]?.promise ?? expect.fail("A third start."),
    stopDictation: (options) => (stopped.push(options), null),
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

const NO_SOUND = [{ message: HOLD_WORDS.noSound, kind: "warning" }];
test.each([
  { name: "a muted microphone", bytes: 32_000, isMute: true, heldMs: 1000, told: NO_SOUND },
  { name: "a dead microphone", bytes: 0, isMute: true, heldMs: 4000, told: NO_SOUND },
  { name: "a short press", bytes: 0, isMute: true, heldMs: 900, told: [] },
  { name: "a cough", bytes: 32_000, isMute: false, heldMs: 4000, told: [] },
])("a hold that types nothing: $name", ({ bytes, isMute, heldMs, told }) => {
  const { chord, notices } = setUp({
    startDictation: async () => ({ ok: true }),
    stopDictation: () => ({ bytes, isMute, pageTimes: null }),
  });
  chord.hold();
  chord.release(heldMs);
  expect(notices).toEqual(told);
});
