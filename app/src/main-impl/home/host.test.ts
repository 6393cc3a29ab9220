import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { NotchEvent } from "#main/notch/notch-helper/protocol.ts";
import { createHomeHost } from "./host.ts";

function home({ starts = true } = {}) {
  const clock = createTestClock();
  let surface: ((event: NotchEvent) => void) | null = null;
  const notch = {
    ensureHelper: vi.fn((heard: (event: NotchEvent) => void) => {
      surface ??= starts ? heard : null;
      return starts;
    }),
    setSkin: vi.fn(() => surface !== null),
    show: vi.fn(() => surface !== null),
    hide: vi.fn(),
    stop: () => void (surface = null),
  };
  const [started, lost, onEvent] = [vi.fn(), vi.fn(), vi.fn()];
  const host = createHomeHost({
    notch,
    clock,
    started,
    lost,
    onEvent,
    skin: () => "coral",
    quitting: () => false,
  });
  const ready = () => surface?.({ event: "ready" });
  const crash = () => surface?.({ event: "error", message: "" });
  const isUp = () => surface !== null;
  return { host, clock, notch, started, lost, onEvent, ready, crash, isUp };
}

test("enter resolves to true only once the surface is ready", async () => {
  const { host, ready, clock, notch } = home();
  const entered = host.enter();
  expect(notch.setSkin).toHaveBeenCalledWith("coral");
  expect(notch.setSkin).toHaveBeenCalledBefore(notch.show); // or Moxel would change colour in view
  ready();
  expect(await entered).toBe(true);
  host.leave();
  expect(await host.enter()).toBe(true); // it was only hidden

  expect(await home({ starts: false }).host.enter()).toBe(false);
  const silent = home();
  const waited = silent.host.enter();
  await silent.clock.advance(15_000);
  expect(await waited).toBe(false);
  expect(silent.notch.hide).toHaveBeenCalled();
  expect([clock.waiting, notch.hide.mock.calls.length]).toEqual([0, 1]);
});

test("restarts and reinitialises a failed surface, until it has failed too often", async () => {
  const { host, ready, crash, clock, started, lost, isUp } = home();
  const entered = host.enter();
  ready();
  await entered;
  crash();
  expect(isUp()).toBe(false); // stopped, even though it only reported an error
  await clock.advance(500);
  ready();
  expect(started).toHaveBeenCalledTimes(2);

  await clock.advance(60_000); // a long run resets the failure count
  for (let time = 1; time <= 5; time++) {
    crash();
    await clock.advance(500 * time);
    expect(isUp()).toBe(true);
  }
  expect([host.gaveUp(), lost.mock.calls.length]).toEqual([false, 0]);
  crash();
  await clock.advance(60_000);
  expect([isUp(), host.gaveUp(), lost.mock.calls.length]).toEqual([false, true, 1]);

  const again = host.enter(); // the user asks for it
  ready();
  expect(await again).toBe(true);
});

test("a surface that fails no longer says who uses the microphone", () => {
  const { host, ready, crash, onEvent } = home();
  void host.enter();
  ready();
  crash();
  expect(onEvent).toHaveBeenLastCalledWith({ event: "micUse", text: "" });
});

test("a surface that fails while Settings is open is not restarted until it is needed", async () => {
  const { host, ready, crash, clock, isUp } = home();
  const entered = host.enter();
  ready();
  await entered;
  host.leave();
  crash();
  await clock.advance(60_000);
  expect(isUp()).toBe(false);
  const back = host.enter();
  ready();
  expect(await back).toBe(true);
});
