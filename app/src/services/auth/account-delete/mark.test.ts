/*
 * Writes a real mark, makes its removal fail, and checks that reading it back gives null.
 */
import { expect, test } from "vitest";
import { failDisk } from "#dev/test-kit/disk-errors.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { clearMark, readMark, writeMark } from "./mark.ts";

const folder = testFolder();

test("a mark that cannot be removed is emptied, so that the next start deletes no account", () => {
  // The key must pass isAccountKey, or nothing is written and the final null proves nothing.
  writeMark(folder(), "0123456789abcdef".repeat(2), 0);
  failDisk("unlinkSync", "EBUSY"); // another program holds the file open, on Windows
  clearMark(folder());
  expect(readMark(folder())).toBeNull();
});
