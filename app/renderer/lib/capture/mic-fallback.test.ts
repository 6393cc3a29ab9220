import { expect, test } from "vitest";
import { pickMicFallback } from "./mic-fallback.ts";

/** As Chromium lists them: "default" has the group of the device that it stands for. */
const microphone = (deviceId: string, groupId: string) => ({
  deviceId,
  groupId,
  kind: "audioinput",
});

test("when a headset is gone, the microphone that the system has moved to takes over", () => {
  const devices = [
    microphone("default", "built-in"),
    microphone("zoom-virtual", "zoom"),
    microphone("phone", "phone"),
    microphone("laptop", "built-in"),
  ];
  expect(pickMicFallback("headset", devices)).toEqual({
    needsSwitch: true,
    fallbackDeviceId: "laptop",
  });
});
