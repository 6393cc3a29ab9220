/*
 * Runs shutdown on an event emitter and a test clock, to pin down the order of the tasks and the
 * exact millisecond at which the app quits. One emitter plays both the app and the updater. A test
 * registers tasks with `onQuit`, raises the shell's events by hand and moves the clock. In
 * `setUp`, `app.quit` is a bare mock, so a test raises `before-quit` and `will-quit` again itself
 * to see that the continued quit goes through. `setUpRestart` connects the two, because a restart
 * depends on it.
 */
import { EventEmitter } from "node:events";
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { QUIT_GRACE_MS } from "#main/app/quit-guard.ts";
import { sleep } from "#main/shared/async.ts";
import { createQuit, LAST_SAVE_MS, LAST_WORDS_MS, SAVE_MS } from "./quit.ts";

function setUp() {
  const clock = createTestClock();
  const app = Object.assign(new EventEmitter(), {
    quit: vi.fn(),
    exit: vi.fn(),
    relaunch: vi.fn(),
  });
  let isNativeOnly = false;
  const quit = createQuit({ app, autoUpdater: app, clock, nativeOnlyActive: () => isNativeOnly });
  return {
    quit,
    app,
    clock,
    /** Returns whether the shell may continue quitting. */
    raise: (event: string) => {
      let goesOn = true;
      app.emit(event, { preventDefault: () => void (goesOn = false) });
      return goesOn;
    },
    /** Expects that the app quits after this time, and no sooner. */
    quitsAfter: async (ms: number) => {
      // The time counts from this call, not from the start of the quit.
      await clock.advance(ms - 1);
      expect(app.quit).not.toHaveBeenCalled();
      await clock.advance(1);
      expect(app.quit).toHaveBeenCalledTimes(1);
    },
    goNativeOnly: () => {
      isNativeOnly = true;
    },
  };
}

/** An app that can start again. `order` lists what it does for that. */
function setUpRestart() {
  const rig = setUp();
  const order: string[] = [];
  // A task that returns a promise, even one that settles at once, holds the first `before-quit`.
  // That leaves a test time to call `startAgain` before the quit continues.
  rig.quit.onQuit("last-edits", async () => {});
  rig.quit.onQuit("restart", () => order.push("restart"));
  rig.app.relaunch.mockImplementation(() => order.push("relaunch"));
  // The event has to be raised inside the `quit` call, while the module still marks the quit as
  // its own. Raised later, it would count as the user's and cancel the restart.
  rig.app.quit.mockImplementation(() => rig.raise("before-quit"));
  return { ...rig, order };
}

test("runs tasks in step order, regardless of registration order, and continues after a failure", () => {
  const { quit, raise } = setUp();
  vi.spyOn(console, "error").mockImplementation(() => {});
  const ran: string[] = [];
  quit.onQuit("speech", () => ran.push("speech"));
  quit.onQuit("tray", () => {
    ran.push("tray");
    throw new Error("no tray");
  });
  quit.onQuit("overlays", () => ran.push(`overlays, quitting ${quit.quitting()}`));
  quit.onQuit("held-button", () => ran.push("held-button"));

  raise("before-quit");
  // The guard begins before the first task runs, so a task can already see that the app is
  // quitting.
  expect(ran).toEqual(["held-button", "overlays, quitting true"]);
  expect(raise("will-quit")).toBe(true);
  expect(ran.slice(2)).toEqual(["tray", "speech"]);
});

test.each([
  { name: "is waited for", takesMs: 300, endsAfterMs: 300 },
  { name: "that hangs is abandoned", takesMs: 60_000, endsAfterMs: LAST_WORDS_MS },
])("a pending gateway request $name", async ({ takesMs, endsAfterMs }) => {
  const { quit, clock, raise, quitsAfter } = setUp();
  const close = vi.fn(() => sleep(clock, takesMs));
  quit.onQuit("metered-work", close);
  raise("before-quit");
  // The request began at `before-quit` and is still pending, so `will-quit` is held. The request
  // of 300 ms ends the wait at 300; the one of 60,000 ms is given up at 2,000.
  expect(raise("will-quit")).toBe(false);
  await quitsAfter(endsAfterMs);
  expect([raise("before-quit"), raise("will-quit")]).toEqual([true, true]);
  expect(close).toHaveBeenCalledTimes(1);
});

test.each([
  { name: "has saved", takesMs: 40, closesAfterMs: 40 },
  { name: "hangs", takesMs: 60_000, closesAfterMs: SAVE_MS },
])("the windows stay open until a page $name", async ({ takesMs, closesAfterMs }) => {
  const { quit, clock, raise, quitsAfter } = setUp();
  quit.onQuit("last-edits", () => sleep(clock, takesMs));
  expect(raise("before-quit")).toBe(false);
  await clock.advance(closesAfterMs - 1);
  // Held like the first, but it starts no second wait, so `app.quit` is still called just once.
  expect(raise("before-quit")).toBe(false); // an impatient second ⌘Q
  await quitsAfter(1);
  expect([raise("before-quit"), raise("will-quit")]).toEqual([true, true]);
});

test.each([
  { name: "arrive", takesMs: 900, savedAfterMs: 900 },
  { name: "do not come", takesMs: 60_000, savedAfterMs: SAVE_MS },
])("the page saves again once a call’s last words $name", async ({ takesMs, savedAfterMs }) => {
  const { quit, app, clock, raise } = setUp();
  const ran: string[] = [];
  quit.onQuit("last-edits", async () => void ran.push("saved"));
  quit.onQuit("call-words", () => sleep(clock, takesMs));
  quit.onQuit("metered-work", () => ran.push("session closed"));
  expect(raise("before-quit")).toBe(false);
  await clock.advance(savedAfterMs - 1);
  // The call's last words still need the session, so metered-work has not run yet.
  expect(ran).toEqual(["saved"]);
  await clock.advance(1);
  expect(ran).toEqual(["saved", "saved", "session closed"]);
  expect(app.quit).toHaveBeenCalledTimes(1);
  expect([raise("before-quit"), raise("will-quit")]).toEqual([true, true]);
});

// A second save starts when the words come or SAVE_MS is over. The wait ends with the saves, or at
// the later of 5,000 ms and 1,500 ms after that start. Slow words give 1,500 + 3,000 = 4,500.
// Words just in time give 4,900 + 900 = 5,800, within the limit of 6,400. A page that hangs after
// words at 1,500 is given up at 5,000; if the words hang too, at 5,000 + 1,500 = 6,500.
test.each([
  { name: "slow words and a slow save", wordsMs: 1500, savesMs: 3000, quitsAfterMs: 4500 },
  { name: "words just in time and a slow save", wordsMs: 4900, savesMs: 900, quitsAfterMs: 5800 },
  {
    name: "a page that hangs, but not for long",
    wordsMs: 1500,
    savesMs: 60_000,
    quitsAfterMs: SAVE_MS,
  },
  {
    name: "words that do not come and a page that hangs, but not for long",
    wordsMs: 60_000,
    savesMs: 60_000,
    quitsAfterMs: SAVE_MS + LAST_SAVE_MS,
  },
])("a quit in a call waits for $name", async ({ wordsMs, savesMs, quitsAfterMs }) => {
  const { quit, clock, raise, quitsAfter } = setUp();
  quit.onQuit("last-edits", () => sleep(clock, savesMs));
  quit.onQuit("call-words", () => sleep(clock, wordsMs));
  raise("before-quit");
  await quitsAfter(quitsAfterMs);
});

test("a log-off that can still be cancelled only saves, and one that cannot quits", () => {
  const { quit, app } = setUp();
  const save = vi.fn();
  quit.onQuit("last-edits", save);
  const ended = vi.fn(() => expect(app.quit).not.toHaveBeenCalled());
  quit.onQuit("session-end", ended);
  const window = new EventEmitter();
  app.emit("browser-window-created", {}, window);
  window.emit("query-session-end");
  expect([save.mock.calls.length, app.quit.mock.calls.length]).toEqual([1, 0]);
  expect(ended).not.toHaveBeenCalled();
  window.emit("session-end");
  app.emit("before-quit", { preventDefault() {} });
  // `session-end` has left the app to others, so even this request must not lead to a relaunch.
  quit.startAgain();
  app.emit("quit");
  expect(app.relaunch).not.toHaveBeenCalled();
  expect([ended.mock.calls.length, app.quit.mock.calls.length]).toEqual([1, 1]);
});

test.each([
  { name: "because a window does not close", hasClosed: false },
  { name: "after its windows have closed", hasClosed: true },
])("a quit that hangs $name still runs its last steps, and exits once", async ({ hasClosed }) => {
  vi.spyOn(console, "warn").mockReturnValue();
  const { quit, app, clock, raise } = setUp();
  const close = vi.fn(() => expect(app.exit).not.toHaveBeenCalled());
  quit.onQuit("stores", close);
  raise("before-quit");
  if (hasClosed) raise("will-quit");
  await clock.advance(QUIT_GRACE_MS - 1);
  raise("before-quit");
  expect(app.exit).not.toHaveBeenCalled();
  // Long enough for a second grace period, if the repeated `before-quit` had started one, to run
  // out as well and show up as a second exit.
  await clock.advance(QUIT_GRACE_MS);
  expect(app.exit.mock.calls).toEqual([[0]]);
  expect(close).toHaveBeenCalledOnce();
});

test.each([
  { name: "starts again once it has quit", between: [], starts: 1 },
  { name: "stays closed if the user quits it after that", between: ["before-quit"], starts: 0 },
  { name: "leaves the start to the installer", between: ["before-quit-for-update"], starts: 0 },
])("an app that is opened while it quits $name", async ({ between, starts }) => {
  const { quit, app, clock, raise, order } = setUpRestart();
  quit.startAgain(); // no quit is under way
  raise("before-quit");
  quit.startAgain();
  // A `before-quit` raised here counts as the user's and clears the wish to start again. The one
  // that follows from the module's own `quit` leaves it in place.
  between.forEach(raise);
  await clock.advance(1);
  expect(app.quit).toHaveBeenCalledOnce();
  expect(order).toEqual([]);
  raise("quit");
  expect(order).toEqual(starts ? ["restart", "relaunch"] : []);
});

test("a restart keeps the installer away, and starts the app once if the user opens it too", async () => {
  const { quit, clock, raise, order } = setUpRestart();
  quit.restart();
  quit.startAgain();
  await clock.advance(1);
  raise("quit");
  expect(order).toEqual(["restart", "relaunch"]);
});

test("a restart into an update may close the windows, and ends the app itself", () => {
  const { quit, app, raise } = setUp();
  raise("before-quit-for-update");
  expect(quit.quitting()).toBe(true);
  raise("window-all-closed");
  expect(app.quit).not.toHaveBeenCalled();
});

test("closing the last window quits, except in native-only mode", () => {
  const { app, raise, goNativeOnly } = setUp();
  raise("window-all-closed");
  // The mock raises no `before-quit`, so `quitting` stays false and native-only mode alone stops
  // the second event below.
  expect(app.quit).toHaveBeenCalledTimes(1);
  goNativeOnly();
  raise("window-all-closed");
  expect(app.quit).toHaveBeenCalledTimes(1);
});
