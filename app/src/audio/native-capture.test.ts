/*
 * Checks that the audio addon is fetched once per sound object, and that one which is missing or
 * cannot capture here gives null.
 */
import { expect, test, vi } from "vitest";
import { loadNativeAudioAddon } from "./native-capture.ts";

const addonWith = (probed: unknown) => ({
  probe: () => probed,
  startMicCapture: () => true,
  stopMicCapture() {},
});

test.each([
  { name: "one that loads", addon: addonWith({ available: true }), isUsed: true },
  { name: "one that cannot capture here", addon: addonWith({ available: false }), isUsed: false },
  { name: "one that fails its integrity check", addon: null, isUsed: false },
])("the addon is loaded only once: $name", ({ addon, isUsed }) => {
  const nativeCapture = vi.fn(() => ({ addon, error: addon ? null : "integrity" }));
  // Answers are remembered by object identity, so both calls must share this one. A null answer is
  // remembered too.
  const sound = { captureVia: () => "native" as const, nativeCapture };
  const answers = [loadNativeAudioAddon(sound), loadNativeAudioAddon(sound)];
  expect(answers).toEqual(isUsed ? [addon, addon] : [null, null]);
  expect(nativeCapture).toHaveBeenCalledOnce();
});
