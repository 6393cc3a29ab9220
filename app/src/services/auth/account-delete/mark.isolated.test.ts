import { unlinkSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { clearMark, readMark, writeMark } from "./mark.ts";

// Uses real files, and injects the error of a file that another program holds open on Windows.
vi.mock("node:fs", { spy: true });
const folder = testFolder();

test("a mark that cannot be removed is emptied, so that the next start deletes no account", () => {
  writeMark(folder(), "0123456789abcdef".repeat(2), 0);
  vi.mocked(unlinkSync).mockImplementation(() => {
    throw Object.assign(new Error("EBUSY"), { code: "EBUSY" });
  });
  clearMark(folder());
  vi.mocked(unlinkSync).mockReset();
  expect(readMark(folder())).toBeNull();
});
