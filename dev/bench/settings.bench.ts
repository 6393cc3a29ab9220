/**
 * NAME     settings.bench: what reading the settings costs
 * PURPOSE  they are read on every turn and page request, which must cost about what copying a plain object costs
 * SCOPE    npx vitest bench --project node dev/bench/settings
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, bench, describe, expect } from "vitest";
import { createSettingsStore } from "#main/services/settings/store.ts";
import { testSettingsDeps } from "#dev/test-kit/settings.ts";

describe("settings", () => {
  const folder = mkdtempSync(join(tmpdir(), "bench-"));
  const store = createSettingsStore(testSettingsDeps(folder));
  store.useAccountNamespace("a".repeat(32));
  const plain = store.setSettings({ resume: "word ".repeat(2000), apiKeys: { anthropic: "sk" } });
  rmSync(folder, { recursive: true }); // what is measured reads nothing from the disk

  let copy = plain;
  bench("limit: a plain object copied", () => {
    copy = { ...plain };
  });
  bench("getSettings", () => {
    copy = store.getSettings();
  });
  // An engine may leave out a copy that nobody looks at.
  afterAll(() => expect(copy).toEqual(plain));
});
