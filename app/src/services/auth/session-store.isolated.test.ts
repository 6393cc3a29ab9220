import { unlinkSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestSecureStore } from "#dev/test-kit/settings.ts";
import { createSessionStore } from "./session-store.ts";

// Uses real files, and injects the error of a file that another program holds open on Windows.
vi.mock("node:fs", { spy: true });
const folder = testFolder();

test("a session file that cannot be removed is emptied, so that a sign-out lasts", () => {
  const store = createSessionStore(folder("session.bin"), createTestSecureStore("ada"));
  store.save({ refreshToken: `otr_${"a".repeat(43)}`, email: null });
  vi.mocked(unlinkSync).mockImplementation(() => {
    throw Object.assign(new Error("EBUSY"), { code: "EBUSY" });
  });
  store.clear();
  vi.mocked(unlinkSync).mockReset();
  expect(store.load()).toBeNull();
});
