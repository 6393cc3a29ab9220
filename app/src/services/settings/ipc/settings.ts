/**
 * NAME     settings: channels to read and change settings, API keys and shortcuts
 * PURPOSE  Saves only valid values, reports the refused keys and never returns an API key.
 * SCOPE    registerSettingsIpc, once at start.
 * NOTES    Overlays load the same bridge. They and all other frames get an empty response.
 */
import { resolve } from "node:path";
import type { ChannelRegistry, Send, SenderCheck } from "#main/app/channel-registry.ts";
import { underAllowedRoot } from "#main/services/security/allowed-roots.ts";
import { createLog } from "#main/shared/log.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { ACCOUNT_SCOPED_KEYS } from "../account-part.ts";
import { refuseForBuild, rendererSettable, validateSettingsPatch } from "../schema/index.ts";
import type { SettingsStore } from "../types.ts";
import type { LiveSettings } from "./live-effects.ts";

const log = createLog("settings");

export interface SettingsIpcDeps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  send: Send;
  settings: SettingsStore;
  live: Pick<LiveSettings, "save">;
  packaged: boolean;
  /** Changes whenever another account's settings become current. */
  accountEpoch: () => number;
  /** The user's home folder. */
  home: string;
  /** Lists what native-only mode would lack under these settings. The mode is refused until the list is empty. */
  nativeOnlyMissingPrerequisites: (prospective: UnknownRecord) => readonly string[];
}

const REFUSED = "Some settings couldn’t be changed.";
const NATIVE_ONLY_NEEDS = "Native-only mode still needs:";
const KEYS_UNSAVED = {
  "no-secure-storage": {
    message: "OS secure storage is unavailable. API keys will not persist across restarts.",
    kind: "warning",
  },
  "write-failed": {
    message: "Failed to save API keys to disk. They will be lost when the app closes.",
    kind: "error",
  },
} as const;

export function registerSettingsIpc(deps: SettingsIpcDeps): void {
  const { channels, fromTrustedFrame, send, settings, live, packaged } = deps;
  if (!channels || typeof fromTrustedFrame !== "function") {
    throw new TypeError("registerSettingsIpc needs channels and fromTrustedFrame");
  }
  const settable = rendererSettable({ packaged });
  const NOTHING = {};
  const publicSettings = () => ({
    ...settings.getSettingsPublic(),
    accountEpoch: deps.accountEpoch(),
  });

  channels.handle("prefs:get", fromTrustedFrame, publicSettings, NOTHING);

  channels.handle(
    "prefs:set",
    fromTrustedFrame,
    (_event, patch, epoch) => {
      const sent = isRecord(patch) ? { ...patch } : {};
      // The page has not heard of the new account yet; its fields still show the previous one's.
      if (epoch !== undefined && epoch !== deps.accountEpoch())
        for (const key of ACCOUNT_SCOPED_KEYS) delete sent[key];
      const current = settings.getSettings();
      const { clean, rejected } = validateSettingsPatch(sent, settable, current);
      rejected.push(...refuseForBuild(clean, { packaged }));
      const refuse = (key: string) => {
        delete clean[key];
        rejected.push(key);
      };
      const { knowledgeDir } = clean;
      if (typeof knowledgeDir === "string" && knowledgeDir !== "") {
        // Expands a leading "~".
        const path = resolve(knowledgeDir.replace(/^~(?=$|[\\/])/, () => deps.home));
        clean["knowledgeDir"] = path;
        if (!underAllowedRoot(path, deps.home)) refuse("knowledgeDir");
      }
      const wantsNativeOnly = clean["nativeOnly"] === true && !current.nativeOnly;
      const lacks = wantsNativeOnly
        ? deps.nativeOnlyMissingPrerequisites({ ...current, ...clean })
        : [];
      if (lacks.length > 0) refuse("nativeOnly");
      const saved = Object.keys(clean).length > 0 ? live.save(clean, "user") : null;
      const answer = {
        ...publicSettings(),
        ...(saved?._writeError && { _writeError: saved._writeError }),
      };
      if (rejected.length === 0) return answer;
      const message =
        lacks.length > 0 ? `${REFUSED} ${NATIVE_ONLY_NEEDS} ${lacks.join(", ")}.` : REFUSED;
      send("notice", { message, kind: "warning", rejected });
      return { ...answer, _rejected: rejected };
    },
    NOTHING,
  );

  channels.handle("keys:status", fromTrustedFrame, () => settings.getKeysStatus(), NOTHING);

  channels.handle(
    "keys:set",
    fromTrustedFrame,
    (_event, keys) => {
      if (packaged || !isRecord(keys)) return settings.getKeysStatus();
      const texts = Object.entries(keys).flatMap(([provider, key]) =>
        typeof key === "string" || key === null ? [[provider, key] as const] : [],
      );
      const { _keysSaveError } = settings.setSettings({ apiKeys: Object.fromEntries(texts) });
      if (_keysSaveError) send("notice", KEYS_UNSAVED[_keysSaveError]);
      return settings.getKeysStatus();
    },
    NOTHING,
  );

  channels.handle(
    "keybindings:get",
    fromTrustedFrame,
    () => settings.getSettings().keybindings,
    NOTHING,
  );

  channels.handle(
    "keybindings:set",
    fromTrustedFrame,
    (_event, keybindings) => {
      // Validate before releasing any shortcut: an invalid saved chord would disable all of them at every start.
      const { clean, rejected } = validateSettingsPatch({ keybindings }, ["keybindings"]);
      if (rejected.length > 0) {
        log.warn("rejected invalid keybindings payload");
        return settings.getSettingsPublic();
      }
      live.save(clean, "user"); // The shortcut owner re-registers in its live effect.
      return settings.getSettingsPublic();
    },
    NOTHING,
  );
}
