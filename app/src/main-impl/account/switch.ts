/**
 * NAME     switch: another account, or none, comes to own the stores
 * PURPOSE  what is held of the last account is let go of, and nothing of it answers for the next
 * SCOPE    _moveToAccount (the account folder's door to the settings), _leaveAccountNamespace, _adoptCloudPrefs, accountKey
 * NOTES    nothing is deleted on disk; the epoch rises with every move, and work begun under another drops its result
 */
import { LOCAL } from "#main/services/settings/namespaces.ts";
import type { SettingsPatch } from "#main/services/settings/types.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Root } from "../root.ts";
import type {} from "../overlay/wire.ts";
import type {} from "../settings/wire.ts";

type Parts = Pick<Root, "services" | "state" | "send" | "runAccountMoves">;

/** Makes a namespace current; false when it was refused. */
export function _moveToAccount(root: Parts, key: string): boolean {
  const { settings } = root.services;
  if (!settings) return false;
  if (settings.currentAccountNamespace() === key) return settings.useAccountNamespace(key);
  root.runAccountMoves("leaving");
  if (!settings.useAccountNamespace(key)) return false;
  _onAccountNamespaceChanged(root);
  return true;
}

function _onAccountNamespaceChanged(root: Parts): void {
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
export function _leaveAccountNamespace(root: Parts): void {
  const { accountFolder, settings } = root.services;
  let moved = false;
  try {
    accountFolder?.forget();
    moved = settings?.currentAccountNamespace() !== LOCAL && _moveToAccount(root, LOCAL);
  } catch (error) {
    console.error("[account] the signed-out folder did not open:", error);
  }
  if (moved) return;
  _dropAsksForAccountChange(root);
  root.send("auth:changed", { epoch: root.state.accountEpoch });
}

/** A tap, a key or a spoken yes that comes after this answers nothing. */
export function _dropAsksForAccountChange(root: Parts): void {
  const { services, state, send } = root;
  const { voiceConsent, cards, overlays } = services;
  const waiting = attempt(() => voiceConsent?.pending());
  root.runAccountMoves("asks");
  if (waiting?.kind === "agent-card") {
    attempt(() => cards?.cardClear("agent-card"));
    send("agent:card-action", { id: "agent-cancel" });
  }
  if (waiting?.kind === "voice-task") {
    for (const win of state.overlays.values()) {
      overlays?.tellOverlay(win, "overlay:voice-task-answer", { accept: false });
    }
  }
  attempt(() => voiceConsent?.clear());
  attempt(() => cards?.withdrawQuestion());
}

/** The account's own values, already checked; they take effect like the user's and don't go back up. */
export function _adoptCloudPrefs({ services }: Pick<Root, "services">, clean: SettingsPatch): void {
  const saved = services.liveSettings?.save(clean, "account");
  if (!saved || saved._writeError) throw new Error(saved?._writeError ?? "no settings");
}

/** The key of the signed-in account's own folder; null while it has none here. */
export function accountKey({ services }: Pick<Root, "services">): string | null {
  const isIn = services.accountFolder?.inOwnFolder();
  return isIn ? (services.settings?.currentAccountNamespace() ?? null) : null;
}
