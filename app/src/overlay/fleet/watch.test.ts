/*
 * Switches accessibility support on and off through app events and checks that the VoiceOver poll
 * starts and stops with it. The screen reader stub says "on" every time, so voiceOverOn can be
 * false only because polling is off.
 */
import { EventEmitter } from "node:events";
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createOverlayWatch } from "./watch.ts";

test.each([true, false])(
  "polls for VoiceOver only while accessibility support is on (at start-up: %s)",
  async (isOnAtStart) => {
    const clock = createTestClock();
    const app = Object.assign(new EventEmitter(), {
      isAccessibilitySupportEnabled: () => isOnAtStart,
    });
    // only the dependencies that arming uses
    const deps = {
      clock,
      shell: { app, powerMonitor: new EventEmitter() },
      tick: { add() {} },
      frontApps: { onChange() {} },
      area: () => ({ onWorkspace() {} }),
      screenReaderOn: async () => ({ ok: true, on: true }),
    } as unknown as Parameters<typeof createOverlayWatch>[0];
    const watch = createOverlayWatch(deps);
    const state = async () => {
      // Longer than two poll intervals of 2,000 ms, so an active poll has had time to answer.
      await clock.advance(5_000);
      return { timers: clock.waiting, voiceOver: watch.voiceOverOn() };
    };
    const expected = (isOn: boolean) => ({ timers: isOn ? 1 : 0, voiceOver: isOn });

    watch.armOverlayLayerWatch();
    expect(await state()).toEqual(expected(isOnAtStart));
    // When support is on at start-up, the first true repeats the current state and must not start
    // a second timer.
    for (const isOn of [true, false, true]) {
      app.emit("accessibility-support-changed", {}, isOn);
      expect(await state()).toEqual(expected(isOn));
    }
  },
);
