/**
 * NAME     folder: a temporary folder for each test
 * PURPOSE  Stores are tested against real files, which are removed afterwards.
 * SCOPE    testFolder, called at the top of a test file or a `describe`
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach } from "vitest";

/** Usage: `const folder = testFolder(); … folder("settings.json")`. */
export function testFolder(): (...parts: string[]) => string {
  let root = "";
  beforeEach(() => {
    root = mkdtempSync(join(tmpdir(), "ottervale-test-"));
  });
  afterEach(() => rmSync(root, { recursive: true, force: true }));
  return (...parts) => join(root, ...parts);
}
