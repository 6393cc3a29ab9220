/*
 * Checks what the atomic write and the discard do when a single disk call fails. The `node:fs`
 * functions are spies that do the real work until a test queues errors on one; each call uses up
 * one error, then the real function answers again. Both tests reset their spy before inspecting
 * the folder, since unspent errors would otherwise stay queued.
 */
import {
  fsyncSync,
  readdirSync,
  readFileSync,
  renameSync,
  unlinkSync,
  writeFileSync,
} from "node:fs";
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { discardFileSync, writeFileAtomicSync } from "./files.ts";

// Uses real files, and injects the errors that only other systems' disks produce.
vi.mock("node:fs", { spy: true });
const folder = testFolder();

test.each([
  { disk: "a share that cannot flush", step: fsyncSync, code: "ENOTSUP", times: 1, holds: "new" },
  {
    disk: "a disk found full at the flush",
    step: fsyncSync,
    code: "ENOSPC",
    times: 1,
    holds: "old",
  },
  { disk: "a file under a virus scan", step: renameSync, code: "EPERM", times: 2, holds: "new" },
  { disk: "a file locked for good", step: renameSync, code: "EBUSY", times: 99, holds: "old" },
])("on $disk the file holds the $holds text", ({ step, code, times, holds }) => {
  const path = folder("settings.json");
  writeFileSync(path, "old");
  // Two errors are outlasted by retries; 99 are more than the writer will sit through, so the last
  // one reaches the caller.
  for (let count = 0; count < times; count++) {
    vi.mocked(step).mockImplementationOnce(() => {
      throw Object.assign(new Error(code), { code });
    });
  }
  const write = () => writeFileAtomicSync(path, "new");
  if (holds === "new") write();
  else expect(write).toThrow(code);
  vi.mocked(step).mockReset();
  expect(readFileSync(path, "utf8")).toBe(holds);
  expect(readdirSync(folder())).toEqual(["settings.json"]);
});

test.each([
  { held: "briefly", times: 2, left: [] },
  { held: "for good", times: 99, left: [""] },
])("a discarded file that another program holds open $held leaves $left", ({ times, left }) => {
  writeFileSync(folder("session.bin"), "token");
  for (let count = 0; count < times; count++) {
    vi.mocked(unlinkSync).mockImplementationOnce(() => {
      throw Object.assign(new Error("EBUSY"), { code: "EBUSY" });
    });
  }
  discardFileSync(folder("session.bin"));
  vi.mocked(unlinkSync).mockReset();
  // An empty list means the file is gone; `[""]` means it remains, but without its token.
  expect(readdirSync(folder()).map((name) => readFileSync(folder(name), "utf8"))).toEqual(left);
});
