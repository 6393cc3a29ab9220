/*
 * Checks that a cleared store loads nothing when its file cannot be deleted.
 */
import { expect, test } from "vitest";
import { failDisk } from "#dev/test-kit/disk-errors.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestSecureStore } from "#dev/test-kit/settings.ts";
import { createSessionStore } from "./session-store.ts";

const folder = testFolder();

test("a session file that cannot be removed is emptied, so that a sign-out lasts", () => {
  const store = createSessionStore(folder("session.bin"), createTestSecureStore("ada"));
  // The token needs exactly 43 characters after its prefix, or `save` throws before there is a
  // file to clear.
  store.save({ refreshToken: `otr_${"a".repeat(43)}`, email: null });
  failDisk("unlinkSync", "EBUSY"); // another program holds the file open, on Windows
  store.clear();
  expect(store.load()).toBeNull();
});
