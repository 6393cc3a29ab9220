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
import type { RequiredUpdateAnswer, RestartAnswer, UpdateState } from "../types/update.ts";
import { message, request, toMain } from "./kinds.ts";

/** Before the updater is made there is no more to say than that. */
type KnownUpdate = UpdateState | { status: "inert"; enabled?: boolean };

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
  "update:state": request<[], KnownUpdate>("ov.updateState"),
  "update:check": request<[], KnownUpdate>("ov.updateCheck"),
  /** Answers once the download is over; its progress comes as `update:state`. */
  "update:download": request<[], KnownUpdate>("ov.updateDownload"),
  /** Restart into the new build; `line` says what it has to wait for. */
  "update:install": request<[], RestartAnswer>("ov.updateInstall"),
  /** One step towards the build that the gateway asks for. */
  "update:run-required": request<[], RequiredUpdateAnswer>("ov.updateRunRequired"),
};

export const settingsPushes = {
  "update:state": toMain<UpdateState>(),
  "settings:close": toMain<void>(),
};
