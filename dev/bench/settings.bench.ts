/**
 * NAME     settings.bench: reading the settings
 * PURPOSE  They are read on every turn and page request, so a read should cost about as much as copying an object.
 * SCOPE    npm run bench -- settings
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
  rmSync(folder, { recursive: true }); // the measured read must not touch the disk

  let copy = plain;
  bench("limit: a plain object copied", () => {
    copy = { ...plain };
  });
  bench("getSettings", () => {
    copy = store.getSettings();
  });
  // An engine may leave out a copy that is never read.
  afterAll(() => expect(copy).toEqual(plain));
});
