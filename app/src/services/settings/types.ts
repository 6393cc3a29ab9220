/**
 * NAME     types: the settings store's public types
 * PURPOSE  Callers read all settings and patch only the keys that they change.
 * SCOPE    SettingsStore, SettingsPatch and the settings types for the main process.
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
  /**
   * Merges and saves the patch, and returns the stored settings. A failed save is flagged on the result, never
   * thrown.
   */
  setSettings(patch: SettingsPatch): Settings;
  getSettingsPublic(): PublicSettings;
  getKeysStatus(): Record<string, true>;
  /** True if the last read found a file that it could not open yet. Call it right after `getSettings`. */
  keyPending(): boolean;
  /** The current account's own folder, made when absent; null when none is current. */
  currentAccountDir(): string | null;
}
