/**
 * NAME     store: the only reader and writer of the user's settings
 * PURPOSE  Settings persist, and a failed read or save never destroys what is on disk.
 * SCOPE    createSettingsStore, created once by the composition root.
 * NOTES    Reports failures as flags on the result instead of throwing. Reads are cached, because every turn makes
 *          one.
 */
import { join } from "node:path";
import type { PublicSettings, Settings } from "#bridge/types/settings.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import type { SecureStore } from "#main/shell/contract.ts";
import { type AccountPart, createAccountPart } from "./account-part.ts";
import { deepFreeze } from "#page/lib/common/deep-freeze.ts";
import { DEFAULTS, typedSettings } from "./defaults.ts";
import { mergeSettings } from "./merge.ts";
import { SETTINGS_FILE } from "./namespaces.ts";
import { createProviderKeys } from "./provider-keys.ts";
import { createSealedFiles, type FileRead, type SealedFilesDeps } from "./sealed-file.ts";
import type { SettingsPatch, SettingsStore } from "./types.ts";

const KEYS_FILE = "app-keys.enc";
/** Shared by all builds on a developer's computer, regardless of their data folder. */
const KEYS_FOLDER = "Ottervale";
const PACKAGED_PROVIDER = "managed";
const KEYLESS_PROVIDER = "claude-code";
const NEEDS_A_KEY = ["anthropic", "openai"];

export interface SettingsStoreDeps extends SealedFilesDeps {
  /** This build's own data folder. */
  userData: string;
  /** The system's folder for the data of all applications. */
  appData: string;
  home: string;
  packaged: boolean;
  secureStore: SecureStore;
}

export interface WholeSettingsStore
  extends
    SettingsStore,
    Pick<
      AccountPart,
      "currentAccountNamespace" | "accountsUnreadable" | "useAccountNamespace" | "rereadAccounts"
    > {
  /** Reads again. Returns, once, the placeholders that callers had until now, or null while there is nothing new. */
  takePlaceholders(): Settings | null;
}

export function createSettingsStore(deps: SettingsStoreDeps): WholeSettingsStore {
  const deviceFile = join(deps.userData, SETTINGS_FILE);
  const files = createSealedFiles(deps);
  const account = createAccountPart({ ...deps, deviceFile, files });
  const keys = createProviderKeys({
    file: join(deps.appData, KEYS_FOLDER, KEYS_FILE),
    secureStore: deps.secureStore,
    now: () => deps.clock.now(),
  });
  let ready: Settings | null = null;
  let pending = false;
  /** What callers first got in place of settings that could not be read. */
  let placeholders: Settings | null = null;
  /** Stays true until the next save. Later reads find no file and would otherwise look like a first run. */
  let wasSetAside = false;

  function read(): Settings {
    const device = files.readJson(deviceFile, DEFAULTS);
    const scoped = account.readScoped();
    const reads = [device, scoped].filter((one) => one !== null);
    const settings: Settings = {
      ...typedSettings({ ...device.values, ...scoped?.values }),
      apiKeys: deps.packaged ? {} : keys.all(),
    };
    wasSetAside ||= reads.some((one) => one.trouble === "corrupt");
    if (wasSetAside) settings._corrupt = true;
    if (!deps.packaged) deepFreeze(Object.values(settings));
    pending = reads.some(isStandIn);
    return deps.packaged ? asPackaged(settings) : asDeveloped(settings);
  }

  function getSettings(): Settings {
    if (account.finishProfileMove()) ready = null;
    const whole = ready ?? read();
    if (!pending && (deps.packaged || keys.known())) ready = whole;
    const settings = { ...whole, ...(pending && { _unreadable: true as const }) };
    settings.account = { ...whole.account };
    settings.apiKeys = { ...whole.apiKeys };
    if (pending) placeholders ??= settings;
    return settings;
  }

  function setSettings({ apiKeys, ...patch }: SettingsPatch): Settings {
    account.finishProfileMove();
    ready = null;
    const keysError = apiKeys && !deps.packaged ? keys.change(apiKeys) : null;
    const { rest, error: profileError } = account.saveScoped({ ...patch });
    const deviceError = Object.keys(rest).length > 0 ? saveDevice(rest) : null;
    const writeError = profileError ?? deviceError;
    if (!writeError) wasSetAside = false;
    return {
      ...getSettings(),
      ...(keysError && { _keysSaveError: keysError }),
      ...(writeError && { _writeError: writeError }),
    };
  }

  function saveDevice(patch: UnknownRecord): string | null {
    const current = files.readJson(deviceFile, DEFAULTS);
    if (current.trouble === "unreadable") return "settings-unreadable";
    if (current.trouble === "no-key") return "no-machine-key";
    const written = files.writeJson(deviceFile, mergeSettings(current.values, patch));
    return written.ok ? null : written.error;
  }

  function getKeysStatus(): Record<string, true> {
    const held = deps.packaged ? [] : Object.keys(keys.all());
    return Object.fromEntries(held.map((provider) => [provider, true as const]));
  }

  return {
    getSettings,
    setSettings,
    getKeysStatus,
    getSettingsPublic(): PublicSettings {
      const { apiKeys: _keys, stt, ...shown } = getSettings();
      const { token: _token, ...shownStt } = stt; // A developer's token, as secret as an API key.
      return { ...shown, stt: shownStt, keysStatus: getKeysStatus() };
    },
    keyPending: () => pending,
    takePlaceholders() {
      getSettings();
      if (pending) return null;
      const given = placeholders;
      placeholders = null;
      return given;
    },
    currentAccountDir: () => account.currentAccountDir(),
    currentAccountNamespace: () => account.currentAccountNamespace(),
    accountsUnreadable: () => account.accountsUnreadable(),
    useAccountNamespace(key) {
      ready = null;
      return account.useAccountNamespace(key);
    },
    rereadAccounts() {
      account.rereadAccounts();
      ready = null;
    },
  };
}

function isStandIn({ trouble }: FileRead): boolean {
  return trouble === "no-key" || trouble === "unreadable";
}

/** Packaged builds reach models only through the signed-in account. */
function asPackaged(settings: Settings): Settings {
  const stored = settings.provider;
  settings.provider = PACKAGED_PROVIDER;
  const fellBack = stored !== PACKAGED_PROVIDER && stored !== KEYLESS_PROVIDER;
  if (fellBack) settings.providerFellBack = true;
  return settings;
}

function asDeveloped(settings: Settings): Settings {
  const { provider, apiKeys } = settings;
  if (!NEEDS_A_KEY.includes(provider) || apiKeys[provider]) return settings;
  settings.provider = KEYLESS_PROVIDER;
  settings.providerFellBack = true;
  return settings;
}
