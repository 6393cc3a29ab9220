import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { steady } from "#dev/test-kit/sound.ts";
import { EchoDetect } from "#main/audio/echo-detect.ts";
import { createNativeCapture } from "./native-capture.ts";

test("the main window's microphone takes over when the native one delivers nothing more", async () => {
  const clock = createTestClock();
  const state = { isLent: false, onFrame: (_frame: unknown): void => {} };
  const native = createNativeCapture({
    clock,
    addon: () => ({
      probe: () => ({ available: true, micAuth: "granted" }),
      startMicCapture: (_channel, onFrame) => Boolean((state.onFrame = onFrame)),
      stopMicCapture: () => {},
    }),
    nativeMicCaptureOn: () => true,
    isLent: () => state.isLent,
    frame: () => {},
    showLevel: () => {},
    echo: new EchoDetect(clock),
    refused: () => {},
  });
  native.startNativeMicCapture();
  await clock.advance(2000);
  state.onFrame(Buffer.alloc(2));
  await clock.advance(2000);
  expect(native.hears("you")).toBe(true);
  await clock.advance(2000); // its headset was unplugged
  expect(native.hears("you")).toBe(false);
  state.isLent = true; // a talk hold has the microphone, and its words are no part of the meeting
  expect(native.hears("you")).toBe(true);
});

test("the echo detector hears the far side until the recording ends", () => {
  const clock = createTestClock();
  const echo = new EchoDetect(clock);
  let play = (_frame: unknown): void => {};
  const native = createNativeCapture({
    clock,
    addon: () => ({
      probe: () => ({ available: true, micAuth: "granted" }),
      startMicCapture: () => false,
      stopMicCapture: () => {},
      startSystemCapture: (onFrame) => Boolean((play = onFrame)),
      stopSystemCapture: () => {},
    }),
    nativeMicCaptureOn: () => true,
    isLent: () => false,
    frame: () => {},
    showLevel: () => {},
    echo,
    refused: () => {},
  });
  native.startNativeSystemCapture();
  play(steady(1000, 50));
  expect(echo.isEcho(steady(1000, 50))).toBe(true);
  native.stop();
  expect(echo.isEcho(steady(1000, 50))).toBe(false);
});

test.each([
  { what: "goes on", ends: false, failures: 0, heard: [true, true], starts: 1 },
  { what: "has ended, and starts again", ends: true, failures: 0, heard: [true, true], starts: 2 },
  {
    what: "has ended, and starts again only after the next one",
    ends: true,
    failures: 1,
    heard: [false, true],
    starts: 3,
  },
])("after a sleep, the call's sound $what", async ({ ends, failures, heard, starts }) => {
  const clock = createTestClock();
  let begun = 0;
  let isOn = false;
  let play = (_frame: unknown): void => {};
  const native = createNativeCapture({
    clock,
    addon: () => ({
      probe: () => ({ available: true, micAuth: "granted" }),
      startMicCapture: () => false,
      stopMicCapture: () => {},
      startSystemCapture(onFrame) {
        play = onFrame;
        isOn = ++begun === 1 || begun > 1 + failures;
        return isOn;
      },
      stopSystemCapture: () => void (isOn = false),
    }),
    nativeMicCaptureOn: () => true,
    isLent: () => false,
    frame: () => {},
    showLevel: () => {},
    echo: new EchoDetect(clock),
    refused: () => {},
  });
  native.startNativeSystemCapture();
  await clock.advance(60_000);
  play(Buffer.alloc(2)); // was on its way when the computer fell asleep
  isOn = !ends;
  for (const isHeard of heard) {
    const woken = native.wakeSystemCapture();
    for (let ms = 0; ms < 3000; ms += 100) {
      await clock.advance(100);
      if (isOn) play(Buffer.alloc(2));
    }
    expect([await woken, native.hears("them")]).toEqual([isHeard, isHeard]);
  }
  expect(begun).toBe(starts);
});
