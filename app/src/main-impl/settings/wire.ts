/**
 * NAME     wire: sets up the settings and the vault
 * PURPOSE  Both are ready before anything else reads them, and the user is told about saved data that did not open.
 * SCOPE    wireSettings and announceSavedData, part of Core.
 */
import { homedir, hostname } from "node:os";
import { join } from "node:path";
import { registerKeptIpc } from "#main/services/vault-recovery/ipc/kept.ts";
import { keepOrBringBack } from "#main/services/vault-recovery/kept-launch.ts";
import { chooseBack, notNow, row } from "#main/services/vault-recovery/kept-vault.ts";
import { type KeptForm, keptWord } from "#main/services/vault-recovery/kept-words.ts";
import {
  lastWindowsIdFailure,
  readMachineId,
  readMachineIdAhead,
} from "#main/platform/machine-id.ts";
import { wordPlatform } from "#main/platform/word-platform.ts";
import { vaultKeySource } from "#main/services/security/vault-key.ts";
import { defaultSealer, OttervaleVault, VAULT_FILE } from "#main/services/security/vault.ts";
import { dropBaseline } from "#main/services/settings/prefs-baseline.ts";
import { createLiveSettings } from "#main/services/settings/ipc/live-effects.ts";
import { registerSettingsIpc } from "#main/services/settings/ipc/settings.ts";
import { KEY_RETRY_MS } from "#main/services/settings/machine-key.ts";
import { SETTINGS_FILE } from "#main/services/settings/namespaces.ts";
import { createSettingsStore } from "#main/services/settings/store.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { systemName } from "#main/shared/system.ts";
import { hasLoaded } from "../window/main-window.ts";
import type { Core } from "../core/contract.ts";
import { createEvent } from "../core/events.ts";
import type { Root } from "../root.ts";
import { applyNativeSettingsPatch } from "./apply-patch.ts";
import type { SavedData } from "./contract.ts";
import { tellVaultKept } from "./vault-notices.ts";

export function wireSettings(root: Root): SavedData {
  const { shell, clock, dataFolder, state } = root;
  const warnings = new Set<KeptForm>();
  const setAside = createEvent<[file: string]>("settingsSetAside");
  const settings = createSettingsStore({
    userData: dataFolder,
    appData: shell.app.getPath("appData"),
    home: homedir(),
    platform: systemName(),
    packaged: isRealPackaged(),
    secureStore: shell.safeStorage,
    readMachineId,
    hostname,
    whyNoId() {
      const failure = lastWindowsIdFailure();
      return failure && `${failure.why}, ${Math.round(failure.ms)} ms`;
    },
    clock,
    panic: root.panicLog,
    onSetAside(file) {
      warnings.add(file.endsWith(SETTINGS_FILE) ? "app.settings-kept" : "app.profile-kept");
      dropBaseline(file); // it records what that file last agreed on with the account
      setAside.emit(file);
      if (state.settled && !state.firstRunPending) showWarnings(root, warnings);
    },
    onRemoved(file) {
      dropBaseline(file);
      setAside.emit(file);
    },
  });
  const liveSettings = createLiveSettings(settings);
  liveSettings.onSaved(({ after, from }) => {
    if (from !== "user" || !after._writeError) return;
    warnings.add("app.settings-unsaved");
    showWarnings(root, warnings);
  });
  liveSettings.onSaved(({ changed }) => changed.length > 0 && root.send("prefs:changed"));
  const recover = async () => {
    if (settings.keyPending()) await readMachineIdAhead(); // read by the next call, it could block the app
    liveSettings.applyRecovered();
  };
  root.tick.add("settings", recover, { intervalMs: KEY_RETRY_MS });
  registerSettingsIpc({
    channels: root.channels,
    fromTrustedFrame: root.fromTrustedFrame,
    send: root.send,
    settings,
    live: liveSettings,
    packaged: isRealPackaged(),
    accountEpoch: () => state.accountEpoch,
    home: homedir(),
    nativeOnlyMissingPrerequisites: root.status.nativeOnlyMissingPrerequisites,
  });
  return {
    settings,
    liveSettings,
    applySettingsPatch: (patch) => applyNativeSettingsPatch({ settings, liveSettings }, patch),
    onSettingsSetAside: setAside.on,
    savedDataWarnings: warnings,
    ...wireVault(root, settings),
  };
}

function wireVault(
  root: Root,
  settings: SavedData["settings"],
): Pick<SavedData, "vault" | "keptVault"> {
  const { shell, clock, dataFolder } = root;
  const vaultDeps = {
    readMachineId,
    keySource: vaultKeySource(systemName(), { packaged: isRealPackaged() }),
    sealer: defaultSealer(shell.safeStorage),
    clock,
  };
  const vault = new OttervaleVault(vaultDeps, join(dataFolder, VAULT_FILE));
  const kept = keepOrBringBack({ root: dataFolder, vault, vaultDeps, clock });
  settings.rereadAccounts(); // that may also have finished a move that an earlier start began
  vault.bindToComputer();
  registerKeptIpc({
    channels: root.channels,
    fromTrustedFrame: root.fromTrustedFrame,
    platform: wordPlatform(),
    words: keptWord,
    locale: shell.app.getLocale(),
    row: () => row(dataFolder),
    back: (name) => chooseBack(dataFolder, name),
    async confirm({ title, about, button }) {
      const buttons = [button.replace("…", ""), "Cancel"];
      const question = { message: title, detail: about, buttons, cancelId: 1 };
      const { win } = root.state;
      if (!win) return false; // without a parent, the box would stop the whole app on a Mac
      return (await shell.dialog.showMessageBox(win, question)).response === 0;
    },
    restart: () => root.restart(),
    offer: () => kept.offer,
    cardSurface: () => root.state.notchMode,
    notNow: (name) => notNow(dataFolder, name, clock.now()),
    offerTaken() {
      kept.offer = null;
    },
  });
  return { vault, keptVault: kept };
}

/** Tells the user what start-up found wrong with the settings or the vault, as soon as they can read it. */
export function announceSavedData(core: Core): void {
  core.onStartup("home", () => {
    // Damaged settings bring setup back, and a notice sent during setup goes to a window that is about to hide.
    if (core.state.firstRunPending) core.window.setupFinished.on(() => checkSavedData(core));
    else checkSavedData(core);
  });
}

function checkSavedData(core: Core): void {
  const { settings, savedDataWarnings: warnings } = core;
  settings.getSettings(); // detects a damaged file now, not when a setting is first needed
  if (settings.keyPending()) warnings.add("app.settings-unreadable");
  const aboutVault = tellVaultKept(core, { alone: warnings.size === 0 });
  if (aboutVault) warnings.add(aboutVault);
  const state = core.vault.openState();
  const unreadable =
    state?.state === "not-yet" && /^(parse-failed|wrong-version)$/.test(state.reason);
  if (unreadable) warnings.add("app.vault-unreadable");
  showWarnings(core, warnings);
}

/** Sends all warnings as one notice, because the page has one row for notices. */
function showWarnings(root: Root, warnings: Set<KeptForm>): void {
  const { win } = root.state;
  if (win && !hasLoaded(win)) {
    win.webContents.once("did-finish-load", () => showWarnings(root, warnings));
    return;
  }
  if (warnings.size === 0) return;
  const message = [...warnings].map((form) => keptWord(form, wordPlatform())).join(" ");
  warnings.clear();
  root.send("notice", { message, kind: "warning" });
}
