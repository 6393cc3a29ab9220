/**
 * NAME     live-effects: saves settings and notifies the features that depend on them
 * PURPOSE  A change takes effect at once, whether it came from the window, a native control or the account.
 * SCOPE    createLiveSettings. A feature subscribes with `onSaved` in its wire.
 * NOTES    The save happens first. A listener that throws affects neither the save nor the other listeners.
 */
import { changedSettingKeys } from "#main/app/gates/settings-rewarm.ts";
import { createLog } from "#main/shared/log.ts";
import type { WholeSettingsStore } from "../store.ts";
import type { Settings, SettingsPatch } from "../types.ts";

const log = createLog("settings");

export interface SavedSettings {
  /** The keys in the patch. */
  keys: readonly string[];
  /** The keys whose value changed. */
  changed: readonly string[];
  before: Settings;
  after: Settings;
  /**
   * "account" marks values downloaded from the account, which must not be uploaded again. "disk" marks stored values
   * that could not be read before.
   */
  from: "user" | "account" | "disk";
}

export interface LiveSettings {
  /** Use for every write except internal bookkeeping. Returns the stored settings. */
  save(patch: SettingsPatch, from: "user" | "account"): Settings;
  /** Call regularly. Applies the stored settings once they can be read, if features started with placeholders. */
  applyRecovered(): void;
  /** Returns a function that removes the listener. */
  onSaved(effect: (saved: SavedSettings) => unknown): () => void;
}

export function createLiveSettings(
  settings: Pick<WholeSettingsStore, "getSettings" | "setSettings" | "takePlaceholders">,
): LiveSettings {
  const effects = new Set<(saved: SavedSettings) => unknown>();
  const notify = (saved: SavedSettings) => {
    for (const effect of effects) run(effect, saved);
  };
  return {
    save(patch, from) {
      const before = settings.getSettings();
      const after = settings.setSettings(patch);
      const keys = Object.keys(patch);
      notify({ keys, changed: changedSettingKeys(before, after, keys), before, after, from });
      return after;
    },
    applyRecovered() {
      const before = settings.takePlaceholders();
      if (!before) return;
      const after = settings.getSettings();
      const all = new Set([...Object.keys(before), ...Object.keys(after)]);
      const changed = changedSettingKeys(before, after, all);
      notify({ keys: changed, changed, before, after, from: "disk" });
    },
    onSaved(effect) {
      effects.add(effect);
      return () => void effects.delete(effect);
    },
  };
}

function run(effect: (saved: SavedSettings) => unknown, saved: SavedSettings): void {
  const failed = (error: unknown) => log.error("a live effect failed:", error);
  try {
    Promise.resolve(effect(saved)).catch(failed);
  } catch (error) {
    failed(error);
  }
}
