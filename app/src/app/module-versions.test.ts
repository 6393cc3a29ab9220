/*
 * Builds a small tree of manifests in a test folder and checks which of them moduleVersions lists,
 * then calls it without a root to check the app's own source tree.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { moduleVersions } from "./module-versions.ts";

const folder = testFolder();

test("lists modules by folder, and a broken manifest does not affect the others", () => {
  // The search starts with a depth of 3, and a, b and c use it up: c's manifest is still read, but
  // d is not entered. A kind that isn't a string becomes null, while such a version drops the
  // module.
  const files = {
    "tts/module.json": '{ "id": "tts", "version": "1.0.0", "kind": 3 }',
    "a/b/c/module.json": '{ "id": "Deep", "version": "2.1.0", "kind": "domain" }',
    "a/b/c/d/module.json": '{ "id": "too-deep", "version": "1.0.0" }',
    ".git/module.json": '{ "id": "hidden", "version": "1.0.0" }',
    "node_modules/x/module.json": '{ "id": "foreign", "version": "1.0.0" }',
    "b/module.json": '{ "id": "b", "version": 1 }',
    "c/module.json": "[",
  };
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(folder(path)), { recursive: true });
    writeFileSync(folder(path), text);
  }
  expect(moduleVersions(folder())).toEqual([
    { id: "Deep", kind: "domain", version: "2.1.0" },
    { id: "tts", kind: null, version: "1.0.0" },
  ]);
  expect(moduleVersions().map(({ id }) => id)).toContain("settings");
});
