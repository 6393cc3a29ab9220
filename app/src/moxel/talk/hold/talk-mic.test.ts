import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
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
