import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createTalkHoldRig } from "#dev/test-kit/talk-hold.ts";
import { HOLD_WORDS } from "./hold-words.ts";
import { createTalkMic } from "./talk-mic.ts";

test("the owner that loses the native capture is told, and its stop leaves the capture running", () => {
  const native = { startMicCapture: () => true, stopMicCapture: vi.fn() };
  const deps = {
    clock: createTestClock(),
    holdMic: { open: () => 1, close: () => false, watch: () => () => {}, firstAt: () => null },
    nativeMic: () => native,
    nativeStopped: vi.fn(),
    isMicFree: () => true,
  };
  const [dictation, talk] = [createTalkMic({ ...deps, owner: "dictation" }), createTalkMic(deps)];
  const lost = vi.fn(() => void dictation.stopTalkMicTap());
  dictation.startTalkMicTap({ frame() {}, lost });
  talk.startTalkMicTap({ frame() {}, lost() {} });
  expect(lost.mock.calls).toEqual([["taken"]]);
  expect(native.stopMicCapture).not.toHaveBeenCalled();
  talk.stopTalkMicTap();
  expect([native.stopMicCapture.mock.calls.length, deps.nativeStopped.mock.calls.length]).toEqual([
    1, 1,
  ]);
});

test.each(["notch", "panel"] as const)(
  "%s: reopens a dead microphone once in every hold",
  async (surface) => {
    const { keys, press, seen, device, clock } = createTalkHoldRig(surface);
    for (const starts of [2, 4]) {
      await press();
      await clock.advance(5000);
      expect([device.starts, seen.band]).toEqual([starts, "idle"]);
      keys.release(5000);
      await clock.advance(0);
    }
    expect(seen.notices).toEqual([HOLD_WORDS.noFrames, HOLD_WORDS.noFrames]);
  },
);

test.each([true, false])(
  "hands the native capture back after a start that works: %s",
  async (works) => {
    const { keys, press, seen, device } = createTalkHoldRig();
    device.works = works;
    await press();
    keys.release(100);
    expect(seen.nativeFreed).toBeGreaterThan(0);
  },
);
