/*
 * Drives createRestSignal with event emitters in place of the window, its page, the power monitor
 * and the workspace. Events go in through the emitters, and every asleep value sent to the page is
 * collected in told, so the assertions check both the order of the messages and that repeats are
 * not sent. The test clock makes the age of a lock exact.
 */
import { EventEmitter } from "node:events";
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createRestSignal, type RestingWindow } from "./rest-signal.ts";

function overlay() {
  const told: boolean[] = [];
  let isVisible = false;
  const page = Object.assign(new EventEmitter(), {
    send: (_channel: string, { asleep }: { asleep: boolean }) => void told.push(asleep),
  });
  const win = Object.assign(new EventEmitter(), {
    webContents: page,
    isDestroyed: () => false,
    isVisible: () => isVisible,
  });
  const show = (on: boolean) => {
    // Set before the event goes out, because the show and hide handlers read isVisible() while the
    // event is being emitted.
    isVisible = on;
    win.emit(on ? "show" : "hide");
  };
  return {
    win: win satisfies RestingWindow,
    told,
    show,
    reload: () => page.emit("did-finish-load"),
  };
}

function desk({ isLocked = false } = {}) {
  const clock = createTestClock();
  const power = new EventEmitter();
  const workspace = new EventEmitter();
  const readLocked = vi.fn(() => isLocked);
  const one = overlay();
  const rest = createRestSignal({ clock, windows: () => [one.win] });
  rest.track(one.win);
  // Shown before arm, so a lock found at start reaches a visible window.
  one.show(true);
  const system = {
    power,
    subscribeWorkspace: (name: string, heard: () => void) => workspace.on(name, heard),
    readLocked,
  };
  rest.arm(system);
  return { ...one, rest, clock, power, workspace, system, readLocked };
}

test("a window that gets hidden sleeps; one that was never shown does not", () => {
  const { win, told, show } = overlay();
  const rest = createRestSignal({ clock: createTestClock(), windows: () => [win] });
  rest.track(win);
  rest.refresh();
  expect(told).toEqual([]);
  show(true);
  show(false);
  rest.refresh();
  show(true);
  expect(told).toEqual([true, false]);
});

test("sleeps while the screen is locked, also on a new page, and unlocking marks the displays awake", () => {
  const { power, workspace, told, reload, rest, system } = desk();
  // desk() has already armed; this second call must add no listeners, or the count below would be
  // 2.
  rest.arm(system);
  workspace.emit("NSWorkspaceScreensDidSleepNotification");
  power.emit("lock-screen");
  // A loaded page starts awake, so the second true repeats the state to it.
  reload();
  expect(told).toEqual([true, true]);
  // No wake notification is emitted: unlocking alone clears screensAsleep.
  power.emit("unlock-screen");
  expect(told).toEqual([true, true, false]);
  expect(power.listenerCount("lock-screen")).toBe(1);
});

test("detects an unreported unlock, but only after the system has had time to register the lock", async () => {
  const { power, workspace, told, rest, clock, readLocked } = desk();
  workspace.emit("NSWorkspaceScreensDidSleepNotification");
  power.emit("lock-screen");
  // Drops the read that arm made.
  readLocked.mockClear();
  await clock.advance(9_999);
  rest.refresh();
  expect(readLocked).not.toHaveBeenCalled();
  // The age is now exactly 10,000 ms, which already counts as old.
  await clock.advance(1);
  rest.refresh();
  expect(told).toEqual([true, false]);
});

test("an app that starts behind a locked screen starts asleep", () => {
  expect(desk({ isLocked: true }).told).toEqual([true]);
});

test("the user is away once the displays sleep, also without a lock, and each change is told once", () => {
  const { rest, power, workspace } = desk();
  const heard: boolean[] = [];
  rest.onUserMoved(() => heard.push(rest.isUserHere()));
  workspace.emit("NSWorkspaceScreensDidSleepNotification");
  // The user is already away, so locking notifies nobody.
  power.emit("lock-screen");
  power.emit("unlock-screen");
  expect(heard).toEqual([false, true]);
});
