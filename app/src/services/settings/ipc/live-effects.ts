/**
 * NAME     live-effects: tells everybody who acts on a setting that it was saved
 * PURPOSE  a switch works the moment it is flipped, wherever it came from: the window, a native control or the account
 * SCOPE    createLiveSettings; a domain adds its own effect from its `<feature>/wire.ts`:
 *
 *            services.liveSettings?.onSaved(({ keys, after }) => {
 *              if (keys.includes("talk")) ears.open(after.talk.enabled);
 *            });
 * NOTES    the save comes first; a failing effect costs neither the save nor the other effects
 */
import { changedSettingKeys } from "#main/app/gates/settings-rewarm.ts";
import { createLog } from "#main/shared/log.ts";
import type { Settings, SettingsPatch, SettingsStore } from "../types.ts";

const log = createLog("settings");

export interface SavedSettings {
  /** What the write named. */
  keys: readonly string[];
  /** Those among them whose value is another now. */
  changed: readonly string[];
  before: Settings;
  after: Settings;
  /** "account": the signed-in account's own values, which must not go back to it. */
  from: "user" | "account";
}

export interface LiveSettings {
  /** For every write that is not the main process's own bookkeeping. Answers what is stored now. */
  save(patch: SettingsPatch, from: SavedSettings["from"]): Settings;
  /** The answer takes the effect away again. */
  onSaved(effect: (saved: SavedSettings) => unknown): () => void;
}

export function createLiveSettings(
  settings: Pick<SettingsStore, "getSettings" | "setSettings">,
): LiveSettings {
  const effects = new Set<(saved: SavedSettings) => unknown>();
  return {
    save(patch, from) {
      const before = settings.getSettings();
      const after = settings.setSettings(patch);
      const keys = Object.keys(patch);
      const saved = { keys, changed: changedSettingKeys(before, after, keys), before, after, from };
      for (const effect of effects) run(effect, saved);
      return after;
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
