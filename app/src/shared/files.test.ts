import {
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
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
  { way: "sync", write: async (path: string, text: string) => writeFileAtomicSync(path, text) },
  { way: "async", write: writeFileAtomic },
])(
  "$way: replaces the file, creates its folder and makes it private to its owner",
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
  { way: "sync", write: async (path: string, text: string) => writeFileAtomicSync(path, text) },
  { way: "async", write: writeFileAtomic },
])("$way: a failed write throws and leaves nothing behind", async ({ write }) => {
  writeFileSync(join(folder, "file"), "in the way");
  await expect(write(join(folder, "file", "below.json"), "x")).rejects.toThrow();
  await expect(write(folder, "x")).rejects.toThrow();
  expect(readdirSync(folder)).toEqual(["file"]);
});

test.each([
  { way: "sync", write: async (path: string, text: string) => writeFileAtomicSync(path, text) },
  { way: "async", write: writeFileAtomic },
])(
  "$way: removes the temporary files that killed runs left, and nothing else",
  async ({ write }) => {
    const stale = ["a.json.0123456789ab.tmp", "a.json.ba9876543210.tmp"];
    const unrelated = ["a.json.backup.tmp", "b.json.0123456789ab.tmp"];
    for (const name of [...stale, ...unrelated]) {
      writeFileSync(join(folder, name), "half");
      utimesSync(join(folder, name), 0, 0);
    }
    const inProgress = "a.json.cccccccccccc.tmp";
    writeFileSync(join(folder, inProgress), "half");

    await write(join(folder, "a.json"), "new");
    expect(readdirSync(folder).sort()).toEqual(["a.json", inProgress, ...unrelated].sort());
  },
);
