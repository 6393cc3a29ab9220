import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { QUIT_GRACE_MS } from "#main/app/quit-guard.ts";
import { createQuit } from "./quit.ts";

function setUp() {
  const events = new Map<string, (...args: never[]) => void>();
  const clock = createTestClock();
  const app = {
    on: (event: string, listener: (...args: never[]) => void) => events.set(event, listener),
    quit: vi.fn(),
    exit: vi.fn(),
  };
  let isNativeOnly = false;
  const quit = createQuit({ app, autoUpdater: app, clock, nativeOnly: () => isNativeOnly });
  return {
    quit,
    app,
    clock,
    raise: (event: string) => events.get(event)?.({} as never),
    goNativeOnly: () => {
      isNativeOnly = true;
    },
  };
}

test("tasks run in the order of their steps, whoever registered first, and none stops the next", () => {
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
  expect(ran).toEqual(["held-button", "overlays, quitting true"]);
  raise("will-quit");
  expect(ran.slice(2)).toEqual(["tray", "speech"]);
});

test("a quit that hangs ends the process after its grace, once", async () => {
  const { app, clock, raise } = setUp();
  raise("before-quit");
  await clock.advance(QUIT_GRACE_MS - 1);
  raise("before-quit");
  expect(app.exit).not.toHaveBeenCalled();
  await clock.advance(QUIT_GRACE_MS);
  expect(app.exit.mock.calls).toEqual([[0]]);
});

test("a restart into an update may close the windows, and ends the app itself", () => {
  const { quit, app, raise } = setUp();
  raise("before-quit-for-update");
  expect(quit.quitting()).toBe(true);
  raise("window-all-closed");
  expect(app.quit).not.toHaveBeenCalled();
});

test("the last window closing quits, unless having none is the usual state", () => {
  const { app, raise, goNativeOnly } = setUp();
  raise("window-all-closed");
  expect(app.quit).toHaveBeenCalledTimes(1);
  goNativeOnly();
  raise("window-all-closed");
  expect(app.quit).toHaveBeenCalledTimes(1);
});
