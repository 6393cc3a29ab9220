/**
 * NAME     persisted-constants: what files already on users' computers were made with
 * PURPOSE  changing any of these locks people out of their own settings, secrets and folders
 * SCOPE    PERSISTED; add to it what is chosen once for ever, with a fixed output in persisted-constants.test.ts
 */
export const PERSISTED = Object.freeze({
  /** Names the key that settings files are sealed with. */
  settingsKeyLabel: "ottervale-settings-key-v1",
  /** Leads the salt of the vault's key. */
  vaultKeyLabel: "ottervale-vault-kek-v1",
  vaultKeyRounds: 100_000,
  /** Joins the machine id and the pepper. */
  vaultPepperJoiner: ":pepper:",
  /** Stands in for a machine id that could not be read. */
  vaultNoMachineId: ":no-machine-id:",
  /** Leads the fingerprint of the keys a kept vault was last tried with. */
  keepTagLabel: "ottervale-vault-keep-v1",
  /** Leads the account id when its folder is named. */
  accountFolderLabel: "ottervale-account-namespace-v1\0",
  /** Names the macOS login agent, and with it its file; begins as the app's bundle id does. On Windows, the Run entry. */
  loginAgentLabel: "app.ottervale.session",
  /** What Windows knows the app by: the installer's Start shortcut carries it, and pinned tiles hang on it. */
  windowsAppId: "app.ottervale",
});
