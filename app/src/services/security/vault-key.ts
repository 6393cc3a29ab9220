/**
 * NAME     vault-key: derives the key that wraps every secret in the vault
 * PURPOSE  It depends on the machine id, so a copied vault file cannot be opened elsewhere.
 * SCOPE    computeKEK and generateInstallSalt, for the vault.
 * NOTES    Deliberately slow (a fraction of a second). The vault derives it once.
 */
import { pbkdf2Sync, randomBytes } from "node:crypto";
import { PERSISTED } from "#main/shared/persisted-constants.ts";
import { errorMessage } from "#main/shared/errors.ts";

export const KDF_ROUNDS = PERSISTED.vaultKeyRounds;
const KDF_KEYLEN = 32;
export const KEK_DOMAIN = PERSISTED.vaultKeyLabel;
export const PEPPER_BYTES = 32;
/** The pepper in hexadecimal. */
export const PEPPER = /^[0-9a-f]{64}$/;

export interface KeyInput {
  machineId: string | null;
  installSalt: string;
  pepper?: string | null;
}

export type KeyRefusal = "bad-pepper" | "no-install-salt" | `kdf-failed:${string}`;
export type MadeKey =
  | { ok: true; kek: Buffer; rounds: number; hardwareBound: boolean; peppered: boolean }
  | { ok: false; reason: KeyRefusal };

export function computeKEK({ machineId, installSalt, pepper }: KeyInput): MadeKey {
  const peppered = pepper !== undefined && pepper !== null;
  if (peppered && !PEPPER.test(pepper)) return { ok: false, reason: "bad-pepper" };
  if (!installSalt) return { ok: false, reason: "no-install-salt" };
  const password =
    (machineId || PERSISTED.vaultNoMachineId) +
    (peppered ? PERSISTED.vaultPepperJoiner + pepper : "");
  try {
    const salt = `${KEK_DOMAIN}:${installSalt}`;
    const kek = pbkdf2Sync(password, salt, KDF_ROUNDS, KDF_KEYLEN, "sha256");
    return { ok: true, kek, rounds: KDF_ROUNDS, hardwareBound: Boolean(machineId), peppered };
  } catch (error) {
    return { ok: false, reason: `kdf-failed:${errorMessage(error)}` };
  }
}

export function generateInstallSalt(): string {
  return randomBytes(32).toString("base64url");
}

/** Whether the vault key requires a machine id, and whether a pepper is added. */
export interface KeySource {
  requireMachineId: boolean;
  pepper: boolean;
}

export function vaultKeySource(platform: string, { packaged }: { packaged: boolean }): KeySource {
  const strict = platform === "win32" && packaged;
  return { requireMachineId: strict, pepper: strict };
}
