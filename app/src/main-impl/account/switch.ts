/**
 * NAME     switch: another account, or none, comes to own the stores
 * PURPOSE  what is held of the last account is let go of, and nothing of it answers for the next
 * SCOPE    _moveToAccount (the account folder's door to the settings), _leaveAccountNamespace, _adoptCloudPrefs, accountKey
 * NOTES    nothing is deleted on disk; the epoch rises with every move, and work begun under another drops its result
 */
import type { AccountFolder } from "#main/services/settings/account-folder.ts";
import { LOCAL } from "#main/services/settings/namespaces.ts";
import type { SettingsPatch } from "#main/services/settings/types.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Core } from "../core/contract.ts";

export type SwitchDeps = Pick<Core, "settings" | "state" | "send" | "runAccountMoves"> & {
  cards: Pick<Core["cards"], "cardClear" | "withdrawQuestion"> & {
    parts: Pick<Core["cards"]["parts"], "voiceConsent">;
  };
  overlays: { fleet: Pick<Core["overlays"]["fleet"], "tellOverlay"> };
};

/** Makes a namespace current; false when it was refused. */
export function _moveToAccount(root: SwitchDeps, key: string): boolean {
  const { settings } = root;
  if (settings.currentAccountNamespace() === key) return settings.useAccountNamespace(key);
  root.runAccountMoves("leaving");
  if (!settings.useAccountNamespace(key)) return false;
  _onAccountNamespaceChanged(root);
  return true;
}

function _onAccountNamespaceChanged(root: SwitchDeps): void {
  root.state.accountEpoch += 1;
  _dropAsksForAccountChange(root);
  // An answer under way was written for the last account.
  root.state.activeRun?.abort();
  root.state.cueRun?.abort();
  root.runAccountMoves("forget");
  root.runAccountMoves("enter");
  root.send("auth:changed", { epoch: root.state.accountEpoch });
}

/** Signed out, by the user or by the gateway. */
export function _leaveAccountNamespace(
  root: SwitchDeps,
  folder: Pick<AccountFolder, "forget">,
): void {
  let moved = false;
  try {
    folder.forget();
    moved = root.settings.currentAccountNamespace() !== LOCAL && _moveToAccount(root, LOCAL);
  } catch (error) {
    console.error("[account] the signed-out folder did not open:", error);
  }
  if (moved) return;
  _dropAsksForAccountChange(root);
  root.send("auth:changed", { epoch: root.state.accountEpoch });
}

/** A tap, a key or a spoken yes that comes after this answers nothing. */
export function _dropAsksForAccountChange(root: SwitchDeps): void {
  const { cards, overlays, state, send } = root;
  const { voiceConsent } = cards.parts;
  const waiting = attempt(() => voiceConsent?.pending());
  root.runAccountMoves("asks");
  if (waiting?.kind === "agent-card") {
    attempt(() => cards.cardClear("agent-card"));
    send("agent:card-action", { id: "agent-cancel" });
  }
  if (waiting?.kind === "voice-task") {
    for (const win of state.overlays.values()) {
      overlays.fleet.tellOverlay(win, "overlay:voice-task-answer", { accept: false });
    }
  }
  attempt(() => voiceConsent?.clear());
  attempt(() => cards.withdrawQuestion());
}

/** The account's own values, already checked; they take effect like the user's and don't go back up. */
export function _adoptCloudPrefs(
  { liveSettings }: Pick<Core, "liveSettings">,
  clean: SettingsPatch,
): void {
  const saved = liveSettings.save(clean, "account");
  if (saved._writeError) throw new Error(saved._writeError);
}
