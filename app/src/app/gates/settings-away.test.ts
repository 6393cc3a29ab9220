import { expect, test } from "vitest";
import { type SettingsAway, settingsAwayVerdict } from "./settings-away.ts";

const left: SettingsAway = {
  reason: "away",
  settingsOnly: true,
  quitting: false,
  destroyed: false,
  nativeOnly: false,
  firstRun: false,
  notchAvailable: true,
  notchGaveUp: false,
  visible: true,
  focused: false,
  appActive: false,
  front: "com.example.mail",
  permissionApps: null,
  awayMs: 20_000,
};
const WINDOWS_SETTINGS = "systemsettings.exe";

test.each<[said: string, change: Partial<SettingsAway>, verdict: string]>([
  ["behind another app", {}, "home"],
  ["hidden", { reason: "hidden", visible: false }, "home"],
  ["said to be hidden, yet on screen", { reason: "hidden" }, "stay"],
  ["while the user gives a grant", { front: "com.apple.systempreferences", awayMs: 1e9 }, "wait"],
  ["behind an app that only looks like it", { front: "COM.APPLE.SYSTEMPREFERENCES" }, "home"],
  [
    "while the user gives a grant on Windows",
    { front: "SystemSettings.exe", permissionApps: [WINDOWS_SETTINGS] },
    "wait",
  ],
  ["behind nobody knows what, for a while", { front: null, awayMs: 89_999 }, "wait"],
  ["behind nobody knows what, for long", { front: null, awayMs: 90_000 }, "home"],
  ["back in use", { appActive: true }, "stay"],
  ["during setup", { firstRun: true }, "stay"],
  ["where there is no other home", { notchAvailable: false }, "stay"],
  ["after the other home failed", { notchGaveUp: true }, "stay"],
  ["while the app quits", { quitting: true, reason: "hidden", visible: false }, "stay"],
  ["not as Settings", { settingsOnly: false }, "stay"],
])("a Settings window %s", (_said, change, verdict) => {
  expect(settingsAwayVerdict({ ...left, ...change })).toBe(verdict);
});
