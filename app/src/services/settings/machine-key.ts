/**
 * NAME     machine-key: the key that seals this computer's settings files
 * PURPOSE  A copied settings file cannot be opened elsewhere, and a launch without the machine id loses nothing.
 * SCOPE    createMachineKey (for the sealed files), deriveKey.
 * NOTES    Without the id, macOS and development runs use a key made from the host name; a packaged build on Windows waits.
 */
import { hkdfSync } from "node:crypto";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import { PERSISTED } from "#main/shared/persisted-constants.ts";

/** Retry interval for a missing machine id. A read can block for seconds. */
export const KEY_RETRY_MS = 15_000;

export interface MachineKeyDeps {
  platform: string;
  packaged: boolean;
  readMachineId(): string | null;
  hostname(): string;
  clock: Pick<Clock, "monotonic">;
  /** One line into the panic log; never throws. */
  panic(line: string): void;
}

export interface HeldKey {
  key: Buffer;
  /** True if derived from the host name because the machine id is unreadable. */
  fallback: boolean;
}

export interface MachineKey {
  /** Whether this system seals its settings at all. */
  readonly seals: boolean;
  now(): HeldKey | null;
  /** The fallback key, which a launch without the machine id may have used. */
  hostKey(): Buffer | null;
}

export function createMachineKey(deps: MachineKeyDeps): MachineKey {
  const seals = deps.platform === "darwin" || deps.platform === "win32";
  const hasFallback = deps.platform === "darwin" || (seals && !deps.packaged);
  let key: Buffer | null = null;
  let retryAt = -Infinity;
  let told = false;

  function hostKey(): Buffer | null {
    return hasFallback ? deriveKey(deps.hostname()) : null;
  }

  function standIn(): HeldKey | null {
    const made = hostKey();
    if (!made) return null;
    if (!told) {
      told = true;
      deps.panic(
        `settings-encryption: ${deps.platform === "darwin" ? "ioreg" : "machine id"} unavailable, derived key from hostname (${deps.hostname()}). Settings will not decrypt if the hostname changes.`,
      );
    }
    return { key: made, fallback: true };
  }

  return {
    seals,
    hostKey,
    now() {
      if (key) return { key, fallback: false };
      if (!seals) return null;
      if (deps.clock.monotonic() < retryAt) return standIn();
      const id = attempt(() => deps.readMachineId())?.trim();
      if (id) {
        key = deriveKey(id);
        return { key, fallback: false };
      }
      retryAt = deps.clock.monotonic() + KEY_RETRY_MS;
      return standIn();
    },
  };
}

export function deriveKey(id: string): Buffer {
  return Buffer.from(hkdfSync("sha256", id, "", PERSISTED.settingsKeyLabel, 32));
}
