/**
 * NAME     settings: channels of settings, keys, kept secrets, handed-over files and updates
 * PURPOSE  a page changes settings key by key and never sees a secret
 * SCOPE    joined into `#bridge/channels.ts`
 */
import type { ModelCatalogue } from "../types/models.ts";
import type {
  KeptBringAnswer,
  KeptNotNowAnswer,
  KeptRow,
  PublicSettings,
} from "../types/settings.ts";
import { message, request, toMain } from "./kinds.ts";

export const settingsChannels = {
  "prefs:get": request<[], PublicSettings>("ov.settingsGet"),
  /** Answers what is stored now; `_rejected` names the keys of the patch that were not taken. */
  "prefs:set": request<
    [patch: Record<string, unknown>],
    PublicSettings & { _rejected?: readonly string[] }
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
  "update:state": request("ov.updateState"),
  "update:check": request("ov.updateCheck"),
  "update:download": request("ov.updateDownload"),
  "update:install": request("ov.updateInstall"),
  "update:run-required": request("ov.updateRunRequired"),
};

export const settingsPushes = {
  "update:state": toMain(),
  "settings:close": toMain<void>(),
};
