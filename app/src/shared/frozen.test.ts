import { expect, test } from "vitest";
import { keyFor } from "#main/services/settings/namespaces.ts";
import { deriveKey } from "#main/services/settings/machine-key.ts";

// Files on users' computers were made with these. A test that fails here means: put the old value back.
test("what is on users' disks still opens", () => {
  const id = "4C4C4544-0051-3510-8052-B4C04F4A3232";
  const account = "0b7c1d0e-5a52-4a7e-9d0a-3f4f6a8b9c01";
  expect(deriveKey(id).toString("hex")).toBe(
    "31a9466377e1a8e504f3e8bc80c48361e196dadf667a504a01b368134d9a2a48",
  );
  expect(keyFor(Buffer.alloc(32, 7), account)).toBe("c43fb2b71c035ac0f71b36b6f3259df0");
});
