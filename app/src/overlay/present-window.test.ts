/*
 * Drives the overlay presenter with a fake window that logs its calls, so that their order can be
 * compared. The app in front is a mutable field: changing it between calls makes the same window
 * yield, return and yield again.
 */
import { expect, test } from "vitest";
import { createOverlayPresenter, type OverlayWindow } from "./present-window.ts";

function fakeWindow(): { win: OverlayWindow; calls: string[] } {
  const calls: string[] = [];
  let visible = false;
  // Must also flip `visible`, because the presenter reads isVisible() again for each plan.
  const show = (how: string) => () => {
    calls.push(how);
    visible = true;
  };
  const win: OverlayWindow = {
    isDestroyed: () => false,
    isVisible: () => visible,
    getBounds: () => ({ x: 0, y: 0, width: 10, height: 10 }),
    setBounds: () => {},
    setAlwaysOnTop: (on) => void calls.push(on ? "top" : "normal"),
    setVisibleOnAllWorkspaces: () => {},
    show: show("show"),
    showInactive: show("showInactive"),
    hide() {
      calls.push("hide");
      visible = false;
    },
  };
  return { win, calls };
}
function setUp() {
  const front = { app: "com.apple.Notes" };
  const presenter = createOverlayPresenter({
    platformTable: () => "ladder",
    frontmostApp: () => front.app,
  });
  return { presenter, front };
}
/**
 * Names no frontmost app, so the presenter falls back to `frontmostApp`, which the tests control.
 */
const pass = { reason: "other-app", hostsResident: false, displayBounds: null } as const;

test("shows a window with activation only once, and sets its level before and after", () => {
  const { presenter } = setUp();
  const { win, calls } = fakeWindow();
  expect(presenter.presentOverlayWindow(win)).toBe("show");
  expect(calls).toEqual(["top", "show", "top"]);
  // Hides the window behind the presenter's back. It still remembers the first show, so the next
  // one is inactive.
  win.hide();
  expect(presenter.presentOverlayWindow(win)).toBe("showInactive");
});

test("hides for System Settings and returns without taking the focus", () => {
  const { presenter, front } = setUp();
  const { win, calls } = fakeWindow();
  front.app = "com.apple.systempreferences";
  expect(presenter.presentOverlayWindow(win)).toBe("held");
  expect(presenter.overlayHeld()).toBe(true);
  // No "hide" is logged here, as the window was not yet visible.
  expect(calls).toEqual(["normal"]);
  front.app = "com.apple.Notes";
  expect(presenter.keepOverlayOnTop(win, pass)).toContain("present");
  front.app = "com.apple.systempreferences";
  expect(presenter.keepOverlayOnTop(win, pass)[0]).toBe("hide");
  front.app = "com.apple.Notes";
  presenter.keepOverlayOnTop(win, pass);
  // The held attempt did not use up the one plain show; the first return did.
  expect(calls.filter((call) => call.startsWith("show"))).toEqual(["show", "showInactive"]);
});
