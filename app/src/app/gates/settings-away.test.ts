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
  ["reported hidden but on screen", { reason: "hidden" }, "stay"],
  [
    "while the user grants a permission",
    { front: "com.apple.systempreferences", awayMs: 1e9 },
    "wait",
  ],
  [
    "behind an app that only resembles a permission app",
    { front: "COM.APPLE.SYSTEMPREFERENCES" },
    "home",
  ],
  [
    "while the user grants a permission on Windows",
    { front: "SystemSettings.exe", permissionApps: [WINDOWS_SETTINGS] },
    "wait",
  ],
  ["behind an unknown app, briefly", { front: null, awayMs: 89_999 }, "wait"],
  ["behind an unknown app, for a long time", { front: null, awayMs: 90_000 }, "home"],
  ["back in use", { appActive: true }, "stay"],
  ["during setup", { firstRun: true }, "stay"],
  ["when there is no other home surface", { notchAvailable: false }, "stay"],
  ["after the home surface failed", { notchGaveUp: true }, "stay"],
  ["while the app quits", { quitting: true, reason: "hidden", visible: false }, "stay"],
  ["not as Settings", { settingsOnly: false }, "stay"],
])("a Settings window %s", (_said, change, verdict) => {
  expect(settingsAwayVerdict({ ...left, ...change })).toBe(verdict);
});
