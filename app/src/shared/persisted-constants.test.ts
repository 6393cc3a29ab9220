import { expect, test } from "vitest";
import { tagFor } from "#main/services/vault-recovery/kept-launch.ts";
import { computeKEK } from "#main/services/security/vault-key.ts";
import { deriveKey } from "#main/services/settings/machine-key.ts";
import { keyFor } from "#main/services/settings/namespaces.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { writeFileAtomicSync } from "./files.ts";

const folder = testFolder();

// Existing files depend on these constants. If this test fails, restore the old value.
test("files written by earlier versions still open", () => {
  const machineId = "4C4C4544-0051-3510-8052-B4C04F4A3232";
  const installSalt = "A".repeat(43);
  const kek = (input: { machineId: string | null; pepper?: string }) => {
    const made = computeKEK({ installSalt, ...input });
    return made.ok && made.kek.toString("hex");
  };
  writeFileAtomicSync(folder("vault.json"), JSON.stringify({ installSalt }));
  const sealer = { available: () => false, seal: () => Buffer.alloc(0), open: () => "" };

  expect({
    settings: deriveKey(machineId).toString("hex"),
    vault: kek({ machineId }),
    vaultWithPepper: kek({ machineId, pepper: "0f".repeat(32) }),
    vaultWithoutId: kek({ machineId: null }),
    accountFolder: keyFor(Buffer.alloc(32, 7), "0B7C1D0E-5A52-4A7E-9D0A-3F4F6A8B9C01"),
    keepTag: tagFor(folder(), { readMachineId: () => machineId, sealer }),
  }).toEqual({
    settings: "31a9466377e1a8e504f3e8bc80c48361e196dadf667a504a01b368134d9a2a48",
    vault: "2a51b42e14990e66be3c3129a5ff62a4070273648db0a9e5b13cffae3a3a54e0",
    vaultWithPepper: "a72a010350297f8613f5d6c5ee3e3980c5a6520387f81e55be9d852dd0e22f09",
    vaultWithoutId: "134003200a4c02fc823eb1dac6857f5f7598932577caed5f58ea1d0c8a888bfa",
    accountFolder: "c43fb2b71c035ac0f71b36b6f3259df0",
    keepTag: "33e1c4e0904ed62ad2ee376de3841c2b1fcca30cd056a95e973e79a48e853323",
  });
});
