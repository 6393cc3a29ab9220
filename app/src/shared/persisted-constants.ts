/**
 * NAME     persisted-constants: constants that existing files on users' computers depend on
 * PURPOSE  Changing any of them locks users out of their own settings, secrets and folders.
 * SCOPE    Exports PERSISTED. Add any value that can never change, with a fixed output in the test beside it.
 */
export const PERSISTED = Object.freeze({
  /** The derivation label of the key that seals settings files. */
  settingsKeyLabel: "ottervale-settings-key-v1",
  /** The prefix of the vault key's salt. */
  vaultKeyLabel: "ottervale-vault-kek-v1",
  vaultKeyRounds: 100_000,
  /** Joins the machine id and the pepper. */
  vaultPepperJoiner: ":pepper:",
  /** Stands in for a machine id that could not be read. */
  vaultNoMachineId: ":no-machine-id:",
  /** The prefix of the fingerprint of the keys that a kept vault was last tried with. */
  keepTagLabel: "ottervale-vault-keep-v1",
  /** Prefixed to the account id to derive its folder's name. */
  accountFolderLabel: "ottervale-account-namespace-v1\0",
  /** The name of the macOS login agent and its file, and of the Run entry on Windows. Starts with the bundle id. */
  loginAgentLabel: "app.ottervale.session",
  /** The Windows app id. The installer's Start shortcut carries it, and pinned tiles depend on it. */
  windowsAppId: "app.ottervale",
});
