/**
 * NAME     contract: the settings and the vault
 * PURPOSE  Every feature reads settings and reacts when they are saved.
 * SCOPE    Types only. These members sit directly on Core: `core.settings`, `core.liveSettings` and so on.
 */
import type { KeptOutcome } from "#main/services/vault-recovery/kept-launch.ts";
import type { KeptForm } from "#main/services/vault-recovery/kept-words.ts";
import type { OttervaleVault } from "#main/services/security/vault.ts";
import type { LiveSettings } from "#main/services/settings/ipc/live-effects.ts";
import type { WholeSettingsStore } from "#main/services/settings/store.ts";
import type { Subscribe } from "../core/events.ts";

export interface SavedData {
  readonly settings: WholeSettingsStore;
  /** Saves a patch and notifies listeners: `liveSettings.onSaved(…)`. */
  readonly liveSettings: LiveSettings;
  /** Validates and saves a change that the user made outside a page: on a native control or a card. */
  readonly applySettingsPatch: (patch: object) => void;
  /** A settings or profile file was moved aside as damaged, or was removed while the app ran. */
  readonly onSettingsSetAside: Subscribe<[file: string]>;
  readonly vault: OttervaleVault;
  /** What start-up found out about vaults that were set aside. */
  readonly keptVault: KeptOutcome;
  /** Warnings about saved data that the user has not seen yet. */
  readonly savedDataWarnings: Set<KeptForm>;
}
