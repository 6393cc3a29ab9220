/**
 * NAME     wire: the settings, the vault and the accounts' folders
 * PURPOSE  everybody can read settings from the first moment, and the vault is settled before anybody uses it
 * SCOPE    services.settings, liveSettings, vault, keptVault, accountFolder
 * NOTES    the account domain sets `services.accountId`, calls `accountFolder.sync()` after a sign-in and leaves the
 *          account's folder at a sign-out (account/switch.ts)
 */
import { homedir, hostname } from "node:os";
import { join } from "node:path";
import { vaultKeySource } from "#main/services/security/vault-key.ts";
import { registerKeptIpc } from "#main/services/vault-recovery/ipc/kept.ts";
import { keepOrBringBack, type KeptOutcome } from "#main/services/vault-recovery/kept-launch.ts";
import { chooseBack, notNow, row } from "#main/services/vault-recovery/kept-vault.ts";
import { type KeptForm, keptWord } from "#main/services/vault-recovery/kept-words.ts";
import { lastWindowsIdFailure, readMachineId } from "#main/platform/machine-id.ts";
import { defaultSealer, OttervaleVault, VAULT_FILE } from "#main/services/security/vault.ts";
import { type AccountFolder, createAccountFolder } from "#main/services/settings/account-folder.ts";
import { createLiveSettings, type LiveSettings } from "#main/services/settings/ipc/live-effects.ts";
import { registerSettingsIpc } from "#main/services/settings/ipc/settings.ts";
import {
  createSettingsStore,
  SETTINGS_FILE,
  type WholeSettingsStore,
} from "#main/services/settings/store.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { createPanicLog, type PanicLog } from "#main/shared/panic-log.ts";
import { systemName } from "#main/shared/system.ts";
import { _moveToAccount } from "../account/switch.ts";
import { hasLoaded } from "../window/main-window.ts";
import type { Root } from "../root.ts";
import { _tellVaultKept, keptPlatform, restartApp } from "./vault-notices.ts";

declare module "../state.ts" {
  interface Services {
    panicLog: PanicLog;
    settings: WholeSettingsStore;
    vault: OttervaleVault;
    /** What start-up found about vaults that were set aside. */
    keptVault: KeptOutcome;
    accountFolder: AccountFolder;
    /** The signed-in account's id. */
    accountId: () => string | null | Promise<string | null>;
    /** Hears of a settings or profile file that was set aside: what agreed with it agrees no more. */
    settingsSetAside: (file: string) => void;
    /** Says what start-up found wrong with settings and vault; there while that waits for the end of setup. */
    tellOfSavedData: () => void;
    /** Where a domain says what it does when a setting is saved. */
    liveSettings: LiveSettings;
    /** The native surfaces that these settings don't have yet; with any missing there is no native-only mode. */
    nativeOnlyLacks: (prospective: object) => readonly string[];
  }
}

/** Said once somebody can read it. */
const toSay = new Set<KeptForm>();

export function onLoad(root: Root): void {
  const { shell, clock, dataFolder, services } = root;
  const panicLog = createPanicLog(dataFolder, clock);
  services.panicLog = panicLog;
  services.settings = createSettingsStore({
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
    panic: panicLog,
    onSetAside(file) {
      toSay.add(file.endsWith(SETTINGS_FILE) ? "app.settings-kept" : "app.profile-kept");
      services.settingsSetAside?.(file);
      if (root.state.settled && !root.state.firstRunPending) sayAll(root);
    },
  });
  services.liveSettings = createLiveSettings(services.settings);
  services.liveSettings.onSaved(({ after, from }) => {
    if (from !== "user" || !after._writeError) return;
    toSay.add("app.settings-unsaved");
    sayAll(root);
  });
}

export function onReady(root: Root): void {
  const { shell, clock, dataFolder, services } = root;
  const vaultDeps = {
    readMachineId,
    keySource: vaultKeySource(systemName(), { packaged: isRealPackaged() }),
    sealer: defaultSealer(shell.safeStorage),
    clock,
  };
  const vault = new OttervaleVault(vaultDeps, join(dataFolder, VAULT_FILE));
  const kept = keepOrBringBack({ root: dataFolder, vault, vaultDeps, clock });
  services.settings?.rereadAccounts(); // a move that an earlier start had begun may have ended now, too
  vault.bindToComputer();
  services.vault = vault;
  services.keptVault = kept;
  if (services.settings) {
    services.accountFolder = createAccountFolder({
      vault,
      settings: {
        currentAccountNamespace: () => services.settings?.currentAccountNamespace() ?? null,
        useAccountNamespace: (key) => _moveToAccount(root, key),
      },
      accountId: () => services.accountId?.() ?? null,
    });
  }

  if (services.settings && services.liveSettings) {
    registerSettingsIpc({
      channels: root.channels,
      fromTrustedFrame: root.fromTrustedFrame,
      send: root.send,
      settings: services.settings,
      live: services.liveSettings,
      packaged: isRealPackaged(),
      home: homedir(),
      nativeOnlyLacks: (prospective) =>
        services.nativeOnlyLacks?.(prospective) ?? ["native surfaces"],
    });
  }
  registerKeptIpc({
    channels: root.channels,
    fromTrustedFrame: root.fromTrustedFrame,
    platform: keptPlatform(),
    words: keptWord,
    locale: shell.app.getLocale(),
    row: () => row(dataFolder),
    back: (name) => chooseBack(dataFolder, name),
    async confirm({ title, about, button }) {
      const buttons = [button.replace("…", ""), "Cancel"];
      const question = { message: title, detail: about, buttons, cancelId: 1 };
      return (await shell.dialog.showMessageBox(question)).response === 0;
    },
    restart: () => restartApp(root),
    offer: () => kept.offer,
    cardSurface: () => root.state.notchMode,
    notNow: (name) => notNow(dataFolder, name, clock.now()),
    offerTaken() {
      kept.offer = null;
    },
  });
}

export function onHome(root: Root): void {
  // Damaged settings bring setup back, and what is said during it goes to a window that is about to be hidden.
  if (root.state.firstRunPending) root.services.tellOfSavedData = () => tellOfSavedData(root);
  else tellOfSavedData(root);
}

function tellOfSavedData(root: Root): void {
  const { services } = root;
  services.settings?.getSettings(); // a damaged file is noticed now, not when somebody first needs a setting
  if (services.settings?.keyPending()) toSay.add("app.settings-unreadable");
  const aboutVault = _tellVaultKept(root, { alone: toSay.size === 0 });
  if (aboutVault) toSay.add(aboutVault);
  const state = services.vault?.openState();
  const unreadable =
    state?.state === "not-yet" && /^(parse-failed|wrong-version)$/.test(state.reason);
  if (unreadable) toSay.add("app.vault-unreadable");
  sayAll(root);
}

function sayAll(root: Root): void {
  const { win } = root.state;
  if (win && !hasLoaded(win)) {
    win.webContents.once("did-finish-load", () => sayAll(root));
    return;
  }
  if (toSay.size === 0) return;
  // One row shows them all.
  const message = [...toSay].map((form) => keptWord(form, keptPlatform())).join(" ");
  toSay.clear();
  root.send("notice", { message, kind: "warning" });
}
