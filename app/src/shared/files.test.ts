import { mkdtempSync, readFileSync, readdirSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { writeFileAtomic, writeFileAtomicSync } from "./files.ts";

let folder = "";
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "write-"));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

test.each([
  { way: "at once", write: async (path: string, text: string) => writeFileAtomicSync(path, text) },
  { way: "later", write: writeFileAtomic },
])(
  "$way: replaces the old text, readable by its owner alone, in a folder it makes",
  async ({ write }) => {
    const path = join(folder, "deep", "settings.json");
    await write(path, "a much longer first text");
    await write(path, "second");
    expect(readFileSync(path, "utf8")).toBe("second");
    expect(statSync(path).mode & 0o777).toBe(0o600);
    expect(readdirSync(join(folder, "deep"))).toEqual(["settings.json"]);
  },
);

test.each([
  { way: "at once", write: async (path: string, text: string) => writeFileAtomicSync(path, text) },
  { way: "later", write: writeFileAtomic },
])("$way: a write that fails says so and leaves nothing behind", async ({ write }) => {
  writeFileSync(join(folder, "file"), "in the way");
  await expect(write(join(folder, "file", "below.json"), "x")).rejects.toThrow();
  await expect(write(folder, "x")).rejects.toThrow();
  expect(readdirSync(folder)).toEqual(["file"]);
});
