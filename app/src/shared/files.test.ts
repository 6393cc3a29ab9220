/*
 * Checks the atomic writers and the discard against a real folder. The sync and async writers go
 * through the same cases for replacing, failing and clearing old temporary files, so they must
 * agree. The later tests make chosen disk calls fail through `failDisk` and cover only the sync
 * functions.
 */
import { readdirSync, readFileSync, statSync, utimesSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { failDisk } from "#dev/test-kit/disk-errors.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { discardFileSync, writeFileAtomic, writeFileAtomicSync } from "./files.ts";

const folder = testFolder();
/**
 * The async wrapper turns an error thrown by the sync writer into a rejection, so one
 * `rejects.toThrow` serves both.
 */
const WRITERS = [
  { way: "sync", write: async (path: string, text: string) => writeFileAtomicSync(path, text) },
  { way: "async", write: writeFileAtomic },
];

test.each(WRITERS)(
  "$way: replaces the file, creates its folder and makes it private to its owner",
  async ({ write }) => {
    const path = folder("deep", "settings.json");
    // Longer than the second text, so an overwrite in place would leave a visible tail.
    await write(path, "a much longer first text");
    await write(path, "second");
    expect(readFileSync(path, "utf8")).toBe("second");
    // The mask drops the file type bits and keeps the permissions.
    expect(statSync(path).mode & 0o777).toBe(0o600);
    expect(readdirSync(folder("deep"))).toEqual(["settings.json"]);
  },
);

test.each(WRITERS)("$way: a failed write throws and leaves nothing behind", async ({ write }) => {
  writeFileSync(folder("file"), "in the way");
  // A plain file stands where a folder is needed. The next call fails differently: its target is
  // itself a folder.
  await expect(write(folder("file", "below.json"), "x")).rejects.toThrow();
  await expect(write(folder(), "x")).rejects.toThrow();
  expect(readdirSync(folder())).toEqual(["file"]);
});

test.each(WRITERS)(
  "$way: removes the temporary files that killed runs left, and nothing else",
  async ({ write }) => {
    const stale = ["a.json.0123456789ab.tmp", "a.json.ba9876543210.tmp"];
    const unrelated = ["a.json.backup.tmp", "b.json.0123456789ab.tmp"];
    for (const name of [...stale, ...unrelated]) {
      writeFileSync(folder(name), "half");
      // Dated 1970, the unrelated files are as old as the stale ones, so only their names can save
      // them.
      utimesSync(folder(name), 0, 0);
    }
    const inProgress = "a.json.cccccccccccc.tmp";
    // Its name fits the stale pattern, but its fresh time marks it as a write that may still be
    // running.
    writeFileSync(folder(inProgress), "half");

    await write(folder("a.json"), "new");
    expect(readdirSync(folder()).sort()).toEqual(["a.json", inProgress, ...unrelated].sort());
  },
);

// What only other systems' disks do.
test.each([
  { disk: "a share that cannot flush", step: "fsyncSync", code: "ENOTSUP", times: 1, holds: "new" },
  {
    disk: "a disk found full at the flush",
    step: "fsyncSync",
    code: "ENOSPC",
    times: 1,
    holds: "old",
  },
  { disk: "a file under a virus scan", step: "renameSync", code: "EPERM", times: 2, holds: "new" },
  { disk: "a file locked for good", step: "renameSync", code: "EBUSY", times: 99, holds: "old" },
] as const)("on $disk the file holds the $holds text", ({ step, code, times, holds }) => {
  const path = folder("settings.json");
  writeFileSync(path, "old");
  failDisk(step, code, times);
  const write = () => writeFileAtomicSync(path, "new");
  if (holds === "new") write();
  else expect(write).toThrow(code);
  expect(readFileSync(path, "utf8")).toBe(holds);
  // Holds after a failed write too: the temporary file must be gone.
  expect(readdirSync(folder())).toEqual(["settings.json"]);
});

test.each([
  { held: "briefly", times: 2, left: [] },
  { held: "for good", times: 99, left: [""] },
])("a discarded file that another program holds open $held leaves $left", ({ times, left }) => {
  writeFileSync(folder("session.bin"), "token");
  failDisk("unlinkSync", "EBUSY", times);
  discardFileSync(folder("session.bin"));
  // When deletion keeps failing, the file stays but its content is emptied, hence one empty text.
  expect(readdirSync(folder()).map((name) => readFileSync(folder(name), "utf8"))).toEqual(left);
});
