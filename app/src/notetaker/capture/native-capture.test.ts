import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { steady } from "#dev/test-kit/sound.ts";
import { EchoDetect } from "#main/audio/echo-detect.ts";
import { createNativeCapture } from "./native-capture.ts";

type Deps = Parameters<typeof createNativeCapture>[0];

/** A capture with its own microphone and system sound. */
function capture(addon: Partial<ReturnType<Deps["addon"]>>, isLent = () => false) {
  const clock = createTestClock();
  const echo = new EchoDetect(clock);
  const native = createNativeCapture({
    clock,
    addon: () => ({
      probe: () => ({ available: true, micAuth: "granted" }),
      startMicCapture: () => false,
      stopMicCapture: () => {},
      stopSystemCapture: () => {},
      ...addon,
    }),
    nativeMicCaptureOn: () => true,
    isLent,
    frame: () => {},
    showLevel: () => {},
    echo,
    refused: () => {},
  });
  return { native, clock, echo };
}

test("the main window's microphone takes over when the native one delivers nothing more", async () => {
  const state = { isLent: false, onFrame: (_frame: unknown): void => {} };
  const { native, clock } = capture(
    { startMicCapture: (_channel, onFrame) => Boolean((state.onFrame = onFrame)) },
    () => state.isLent,
  );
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
  let play = (_frame: unknown): void => {};
  const { native, echo } = capture({
    startSystemCapture: (onFrame) => Boolean((play = onFrame)),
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
  let begun = 0;
  let isOn = false;
  let play = (_frame: unknown): void => {};
  const { native, clock } = capture({
    startSystemCapture(onFrame) {
      play = onFrame;
      isOn = ++begun === 1 || begun > 1 + failures;
      return isOn;
    },
    stopSystemCapture: () => void (isOn = false),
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
