/**
 * NAME     switch: hands the stores to another account, or to none
 * PURPOSE  Nothing held in memory for the previous account may be used for the next.
 * SCOPE    moveToAccount, leaveAccountNamespace, retryLeaving and adoptCloudPrefs, for account/wire.ts.
 * NOTES    Nothing is deleted on disk. Every move increments `state.accountEpoch`.
 */
import type { AccountFolder } from "#main/services/settings/account-folder.ts";
import { isAccountKey, LOCAL } from "#main/services/settings/namespaces.ts";
import type { SettingsPatch } from "#main/services/settings/types.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { Core } from "../core/contract.ts";

const log = createLog("account");

export type SwitchDeps = Pick<Core, "settings" | "state" | "send" | "runAccountMoves"> & {
  cards: Pick<Core["cards"], "withdrawQuestions"> & {
    parts: Pick<Core["cards"]["parts"], "voiceConsent">;
  };
  overlays: { fleet: Pick<Core["overlays"]["fleet"], "tellOverlay"> };
};

/** Makes a namespace current. Returns false if the store refused it. */
export function moveToAccount(root: SwitchDeps, key: string): boolean {
  const { settings } = root;
  if (settings.currentAccountNamespace() === key) return settings.useAccountNamespace(key);
  root.runAccountMoves("leaving");
  if (!settings.useAccountNamespace(key)) return false;
  _onAccountNamespaceChanged(root);
  return true;
}

function _onAccountNamespaceChanged(root: SwitchDeps): void {
  root.state.accountEpoch += 1;
  dropAsksForAccountChange(root);
  endAnswers(root);
  root.runAccountMoves("forget");
  root.runAccountMoves("enter");
  root.send("auth:changed", { epoch: root.state.accountEpoch });
}

/** Call after a sign-out, whether by the user or by the gateway. */
export function leaveAccountNamespace(
  root: SwitchDeps,
  folder: Pick<AccountFolder, "forget">,
): void {
  let moved = false;
  try {
    folder.forget();
    moved = root.settings.currentAccountNamespace() !== LOCAL && moveToAccount(root, LOCAL);
  } catch (error) {
    log.error("the signed-out folder did not open:", error);
  }
  if (moved) return;
  dropAsksForAccountChange(root);
  endAnswers(root);
  root.send("auth:changed", { epoch: root.state.accountEpoch });
}

/** A running answer belongs to the previous account. */
function endAnswers({ state }: SwitchDeps): void {
  state.activeRun?.abort();
  state.cueRun?.abort();
}

/** Call regularly while signed out. Repeats the move to the signed-out folder if the disk refused it. */
export function retryLeaving(root: SwitchDeps): void {
  const { settings } = root;
  if (!isAccountKey(settings.currentAccountNamespace()) && !settings.accountsUnreadable()) return;
  attempt(() => moveToAccount(root, LOCAL));
}

/** Withdraws every pending question, so that a later tap, key or spoken yes approves nothing. */
function dropAsksForAccountChange(root: SwitchDeps): void {
  const { cards, overlays, state } = root;
  const { voiceConsent } = cards.parts;
  const waiting = attempt(() => voiceConsent?.pending());
  root.runAccountMoves("asks");
  if (waiting?.kind === "voice-task") {
    for (const win of state.overlays.values()) {
      overlays.fleet.tellOverlay(win, "overlay:voice-task-answer", { accept: false });
    }
  }
  attempt(() => voiceConsent?.clear());
  attempt(() => cards.withdrawQuestions());
}

/** Saves the account's validated preferences without uploading them again. */
export function adoptCloudPrefs(
  { liveSettings }: Pick<Core, "liveSettings">,
  clean: SettingsPatch,
): void {
  const saved = liveSettings.save(clean, "account");
  if (saved._writeError) throw new Error(saved._writeError);
}
