/*
 * Checks that a file whose first read failed is moved aside by the next write, even if it has
 * become readable since.
 */
import { mkdirSync, readFileSync, rmdirSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createProofFile } from "./proof-file.ts";

const folder = testFolder();

test("a record made while the file could not be read does not replace it", () => {
  const path = folder("once.json");
  const file = createProofFile(path, { now: () => 7 });
  // A folder in the file's place makes the read fail although the path exists.
  mkdirSync(path);
  expect(file.read()).toBeNull();
  rmdirSync(path);
  writeFileSync(path, '{"proofs":12}'); // it can be read again
  file.write({ proofs: 1 });
  expect(readFileSync(`${path}.corrupt-7`, "utf8")).toBe('{"proofs":12}');
  file.write({ proofs: 2 });
  expect(file.read()).toEqual({ proofs: 2 });
});
