import { EventEmitter } from "node:events";
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { Core } from "../core/contract.ts";
import { createStatus } from "../core/status.ts";
import { watchSettingsAway } from "./settings-away.ts";
import { createState } from "../state.ts";

function leftBehind(signal: "app" | "window") {
  const clock = createTestClock();
  const app = new EventEmitter();
  const win = Object.assign(new EventEmitter(), {
    isDestroyed: () => false,
    isVisible: () => true,
    isFocused: () => focused === win,
  });
  let focused: object | null = win;
  const front = { app: "com.example.mail" as string | null };
  const account = { auth: { isSigningIn: () => false } };
  const closeSettings = vi.fn();
  const status = createStatus();
  const root = {
    clock,
    quitting: () => false,
    shell: { app, BrowserWindow: { getFocusedWindow: () => focused } },
    state: { ...createState(), win, settingsOnly: true },
    status,
    screen: {
      frontApps: {
        frontmostApp: () => front.app,
        isOursInFront: () => front.app === "ottervale",
      },
    },
    account,
    window: { closeSettings, parts: { enterHome: async () => true, homeGaveUp: () => false } },
  };
  watchSettingsAway(root as unknown as Core, win as never, {
    overlay: { notchSurface: () => "helper", awaySignal: () => signal },
    apps: { permissionAppIds: () => null },
  });
  const focus = (next: object | null) => {
    focused = next;
    const isOurs = next === win;
    win.emit(isOurs ? "focus" : "blur");
    if (signal === "app") app.emit(next ? "did-become-active" : "did-resign-active");
  };
  return { clock, focus, front, closeSettings, win, account, status };
}

test.each(["app", "window"] as const)(
  "closes Settings after the user has left the app (%s)",
  async (signal) => {
    const { clock, focus, closeSettings, win } = leftBehind(signal);
    focus({ title: "a card of ours" });
    await clock.advance(60_000);
    focus(null);
    await clock.advance(19_000);
    focus(win);
    await clock.advance(60_000);
    expect(closeSettings).not.toHaveBeenCalled();
    focus(null);
    await clock.advance(20_000);
    expect(closeSettings).toHaveBeenCalledOnce();
  },
);

test("waits while System Settings is in front, and up to 90 s when the front app is unknown", async () => {
  const { clock, focus, front, closeSettings } = leftBehind("app");
  front.app = "com.apple.systempreferences";
  focus(null);
  await clock.advance(85_000);
  front.app = null;
  expect(closeSettings).not.toHaveBeenCalled();
  await clock.advance(10_000);
  expect(closeSettings).toHaveBeenCalledOnce();
});

test("stays while the user signs in in the browser", async () => {
  const { clock, focus, closeSettings, account } = leftBehind("app");
  account.auth.isSigningIn = () => true;
  focus(null);
  await clock.advance(120_000);
  expect(closeSettings).not.toHaveBeenCalled();
  account.auth.isSigningIn = () => false;
  await clock.advance(10_000);
  expect(closeSettings).toHaveBeenCalledOnce();
});

test("stays while the user chooses files in a dialog of the app", async () => {
  const { clock, focus, front, closeSettings } = leftBehind("window");
  front.app = "ottervale";
  focus(null);
  await clock.advance(120_000);
  expect(closeSettings).not.toHaveBeenCalled();
  front.app = "com.example.mail";
  await clock.advance(10_000);
  expect(closeSettings).toHaveBeenCalledOnce();
});

test.each(["app", "window"] as const)(
  "the Notes page stays beside the call while notes are taken (%s)",
  async (signal) => {
    const { clock, focus, front, closeSettings, status } = leftBehind(signal);
    status.contribute({ inMeeting: () => true });
    front.app = "com.microsoft.teams2";
    focus(null); // the user clicks on the call
    await clock.advance(10 * 60_000);
    expect(closeSettings).not.toHaveBeenCalled();
  },
);
