/*
 * Covers the same sign-out with the shared disk-error helper: the switch to a second account
 * throws, the one to "local" does not.
 */
import { expect, test } from "vitest";
import { failDisk } from "#dev/test-kit/disk-errors.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { testSettingsDeps } from "#dev/test-kit/settings.ts";
import { createSettingsStore } from "./store.ts";

const folder = testFolder();

test("a sign-out on a full disk closes the account's folder", () => {
  const store = createSettingsStore(testSettingsDeps(folder()));
  store.useAccountNamespace("a".repeat(32));
  store.setSettings({ resume: "mine" });
  // Comes after both saves, which need a working disk to set up the account.
  failDisk("renameSync", "ENOSPC");
  expect(() => store.useAccountNamespace("b".repeat(32))).toThrow("ENOSPC");
  expect(store.useAccountNamespace("local")).toBe(true);
  expect(store.getSettings().resume).toBe("");
});
