import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { createSecureStore } from "./secure-store.ts";

test("decryption needs the same key file and unmodified ciphertext", () => {
  const folder = mkdtempSync(join(tmpdir(), "shell-store-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const key = join(folder, "keys", "a.key");
  const sealed = createSecureStore(key).encryptString("Grüße, Ada 👋");
  expect(sealed.includes("Ada")).toBe(false);
  expect(createSecureStore(key).decryptString(sealed)).toBe("Grüße, Ada 👋");
  expect(() => createSecureStore(join(folder, "b.key")).decryptString(sealed)).toThrow();
  sealed[sealed.length - 1] = (sealed.at(-1) ?? 0) ^ 1;
  expect(() => createSecureStore(key).decryptString(sealed)).toThrow();
});
