/**
 * NAME     settings: channels of settings, keys, kept secrets, user-supplied files and updates
 * PURPOSE  A page changes settings key by key and never sees a secret.
 * SCOPE    merged into `#bridge/channels.ts`
 */
import type { ModelCatalogue } from "../types/models.ts";
import type {
  KeptBringAnswer,
  KeptNotNowAnswer,
  KeptRow,
  PageSettings,
  PublicSettings,
} from "../types/settings.ts";
import type { RequiredUpdateAnswer, RestartAnswer, UpdateState } from "../types/update.ts";
import { message, request, toMain } from "./kinds.ts";

/** Only a status is known until the updater is created. */
type KnownUpdate = UpdateState | { status: "inert"; enabled?: boolean };

export const settingsChannels = {
  "prefs:get": request<[], PageSettings>("ov.settingsGet"),
  /**
   * Returns the stored settings. `_rejected` lists the patch keys that were refused. The profile and memory are saved
   * only if `accountEpoch` is still current.
   */
  "prefs:set": request<
    [patch: Record<string, unknown>, accountEpoch?: number],
    PageSettings & { _rejected?: readonly string[] }
  >("ov.settingsSet"),
  /** Which providers have a key. */
  "keys:status": request<[], Record<string, true>>("ov.keysStatus"),
  "keys:set": request<[keys: Record<string, string | null>], Record<string, true>>("ov.keysSet"),
  "keybindings:get": request<[], Record<string, string>>("ov.keybindingsGet"),
  "keybindings:set": request<[bindings: Record<string, string>], PublicSettings>(
    "ov.keybindingsSet",
  ),
  "models:catalogue": request<[], ModelCatalogue>("ov.modelsCatalogue"),
  "vault:kept-row": request<[], KeptRow | null>("ov.vaultKeptRow"),
  "vault:kept-bring": request<[], KeptBringAnswer>("ov.vaultKeptBring"),
  "vault:kept-not-now": request<[], KeptNotNowAnswer>("ov.vaultKeptNotNow"),
  "files:issue": message<[path: string]>("ov.pathForFile"),
  "update:state": request<[], KnownUpdate>("ov.updateState"),
  "update:check": request<[], KnownUpdate>("ov.updateCheck"),
  /** Resolves when the download ends. Progress is pushed as `update:state`. */
  "update:download": request<[], KnownUpdate>("ov.updateDownload"),
  /** Restarts into the new build. `line` describes any work that delays the restart. */
  "update:install": request<[], RestartAnswer>("ov.updateInstall"),
  /** Runs the next step towards the build that the gateway requires. */
  "update:run-required": request<[], RequiredUpdateAnswer>("ov.updateRunRequired"),
};

export const settingsPushes = {
  /** Stored values changed, perhaps outside the page. */
  "prefs:changed": toMain<void>(),
  "update:state": toMain<UpdateState>(),
  "settings:close": toMain<void>(),
};
