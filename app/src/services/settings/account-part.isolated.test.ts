/*
 * Fails the rename that puts files in place, then leaves the account twice: the switch to another
 * account must throw, while the switch to "local" must succeed and hide the account's values.
 */
import { renameSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { testSettingsDeps } from "#dev/test-kit/settings.ts";
import { createSettingsStore } from "./store.ts";

// Uses real files, and injects the error of a full disk.
vi.mock("node:fs", { spy: true });
const folder = testFolder();

test("a sign-out on a full disk closes the account's folder", () => {
  const store = createSettingsStore(testSettingsDeps(folder()));
  store.useAccountNamespace("a".repeat(32));
  store.setSettings({ resume: "mine" });
  // Set only now, so that the account and its resume are already on disk.
  vi.mocked(renameSync).mockImplementation(() => {
    throw Object.assign(new Error("ENOSPC"), { code: "ENOSPC" });
  });
  expect(() => store.useAccountNamespace("b".repeat(32))).toThrow("ENOSPC");
  expect(store.useAccountNamespace("local")).toBe(true);
  expect(store.getSettings().resume).toBe("");
});
