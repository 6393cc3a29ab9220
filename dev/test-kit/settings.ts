/**
 * NAME     settings: dependencies for a settings store in a test's folder
 * PURPOSE  Code that reads settings is tested against the real store and real files.
 * SCOPE    testSettingsDeps, testVaultDeps, createTestSecureStore
 */
import { join } from "node:path";
import { defaultSealer, type VaultDeps } from "#main/services/security/vault.ts";
import type { SettingsStoreDeps } from "#main/services/settings/store.ts";
import type { SecureStore } from "#main/shell/contract.ts";
import { createTestClock } from "./clock.ts";

/** Seals like a Mac, under a fixed machine id. */
export function testSettingsDeps(
  folder: string,
  over: Partial<SettingsStoreDeps> = {},
): SettingsStoreDeps {
  return {
    userData: join(folder, "user-data"),
    appData: join(folder, "app-data"),
    home: join(folder, "home"),
    platform: "darwin",
    packaged: false,
    secureStore: createTestSecureStore("ada"),
    readMachineId: () => "4C4C4544-0051-3510-8052-B4C04F4A3232",
    hostname: () => "adas-mac",
    whyNoId: () => null,
    clock: createTestClock(),
    panic: () => {},
    onSetAside: () => {},
    onRemoved: () => {},
    ...over,
  };
}

export function testVaultDeps(over: Partial<VaultDeps> = {}): VaultDeps {
  return {
    readMachineId: () => "4C4C4544-0051-3510-8052-B4C04F4A3232",
    keySource: { requireMachineId: false, pepper: false },
    sealer: defaultSealer(createTestSecureStore("ada")),
    clock: createTestClock(),
    ...over,
  };
}

/** Decrypts only what the same user encrypted. Sealed bytes begin with a version, as the real store's do. */
export function createTestSecureStore(user: string): SecureStore {
  const mark = `v10${user}:`;
  return {
    isEncryptionAvailable: () => true,
    encryptString: (text) => Buffer.from(mark + Buffer.from(text).toString("base64")),
    decryptString(sealed) {
      const held = sealed.toString();
      if (!held.startsWith(mark)) throw new Error("sealed for another user");
      return Buffer.from(held.slice(mark.length), "base64").toString();
    },
  };
}
