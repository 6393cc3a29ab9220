/**
 * NAME     types: the settings store as its callers see it
 * PURPOSE  everybody reads settings whole and changes only the keys they mean to change
 * SCOPE    SettingsStore, SettingsPatch, and the settings' own types for the main process
 */
import type { PublicSettings, Settings, StoredSettings } from "#bridge/types/settings.ts";

export type { PublicSettings, Settings, StoredSettings } from "#bridge/types/settings.ts";

/** One level of a family may be named alone: `{ cua: { pointer: true } }` leaves the other switches as they are. */
export type SettingsPatch = {
  [K in keyof StoredSettings]?: PatchOf<NonNullable<StoredSettings[K]>>;
} & {
  /** null removes a key, an empty text leaves it as it is. */
  apiKeys?: Record<string, string | null>;
};
type PatchOf<T> = T extends unknown[] | string | number | boolean ? T : Partial<T>;

export interface SettingsStore {
  /** A fresh record at every call; what is nested in it belongs to the store and is read-only. */
  getSettings(): Settings;
  /** Merges the patch, saves it and answers what is stored now; a failed save is marked, never thrown. */
  setSettings(patch: SettingsPatch): Settings;
  getSettingsPublic(): PublicSettings;
  getKeysStatus(): Record<string, true>;
  /** True when the last read found a sealed file and no key for it yet. Ask it right after `getSettings`. */
  keyPending(): boolean;
  /** The current account's own folder, made when absent; null when none is current. */
  currentAccountDir(): string | null;
}
