/**
 * NAME     account-switch: another account, or none, comes to own the stores
 * PURPOSE  what is held of the last account is let go of, and nothing of it answers for the next
 * SCOPE    _moveToAccount (the account folder's door to the settings), _leaveAccountNamespace, _adoptCloudPrefs
 * NOTES    nothing is deleted on disk; the epoch rises with every move, and work begun under another drops its result
 */
import { LOCAL } from "#main/services/settings/namespaces.ts";
import type { SettingsPatch } from "#main/services/settings/types.ts";
import type { Root } from "./root.ts";
import type {} from "./wire-settings.ts"; // names services.settings

declare module "./state.ts" {
  interface Services {
    /** The stores still are the last account's: whatever of it is not saved yet is saved now, at once. */
    accountLeaving: () => void;
    /** The stores are another's: forget what is held of the last account and read the next one's own context. */
    accountChanged: () => void;
    /** Every question that still waits for the last account's answer is answered no. */
    dropAsks: () => void;
  }
}

/** Makes a namespace current; false when it was refused. */
export function _moveToAccount(root: Root, key: string): boolean {
  const { settings } = root.services;
  if (!settings) return false;
  if (settings.currentAccountNamespace() === key) return settings.useAccountNamespace(key);
  guarded("what leaves was not saved", () => root.services.accountLeaving?.());
  if (!settings.useAccountNamespace(key)) return false;
  root.state.accountEpoch += 1;
  guarded("letting go of the last account failed", () => root.services.accountChanged?.());
  root.send("auth:changed", { epoch: root.state.accountEpoch });
  return true;
}

/** Signed out, by the user or by the gateway. */
export function _leaveAccountNamespace(root: Root): void {
  const { accountFolder, settings } = root.services;
  guarded("the account's folder holds on", () => accountFolder?.forget());
  let moved = false;
  guarded("the signed-out folder did not open", () => {
    moved = settings?.currentAccountNamespace() !== LOCAL && _moveToAccount(root, LOCAL);
  });
  if (moved) return;
  guarded("the last account's questions stay", () => root.services.dropAsks?.());
  root.send("auth:changed", { epoch: root.state.accountEpoch });
}

/** The account's own values, already checked; they take effect like the user's and don't go back up. */
export function _adoptCloudPrefs({ services }: Root, clean: SettingsPatch): void {
  const saved = services.liveSettings?.save(clean, "account");
  if (!saved || saved._writeError) throw new Error(saved?._writeError ?? "no settings");
}

/** Each step on its own: a failing one never stops the next. */
function guarded(failed: string, step: () => void): void {
  try {
    step();
  } catch (error) {
    console.error(`[account] ${failed}:`, error);
  }
}
