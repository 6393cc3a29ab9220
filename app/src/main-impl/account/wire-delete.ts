/**
 * NAME     wire-delete: sets up Delete account
 * PURPOSE  A deletion that the user confirmed is completed, even after a quit.
 * SCOPE    wireDelete and resumeDelete, for account/wire.ts.
 */
import { clearMark, readMark, settleConfirmed } from "#main/services/auth/account-delete/mark.ts";
import { createDeleteDesk, type DeleteDeps, type DeleteDesk } from "./delete.ts";

export function wireDelete(root: DeleteDeps): DeleteDesk {
  const desk = createDeleteDesk(root);
  root.account.auth.onUsage((usage) => desk.noteUsage(usage));
  root.onAccountMove("asks", () => desk.dropAsk());
  return desk;
}

/**
 * Call during start-up, before any response arrives: if the gateway ends the session later, the deletion went through.
 * If the signed-in account's folder is not open then, call it once that is.
 */
export function resumeDelete(root: DeleteDeps, desk: DeleteDesk): void {
  const { dataFolder } = root;
  const { auth } = root.account;
  settleConfirmed(dataFolder);
  const mark = readMark(dataFolder);
  if (!mark || auth.isUnread()) return;
  const folder = root.settings.currentAccountNamespace() ?? mark.ns;
  if (auth.status().signedIn && folder === mark.ns) void desk.resume(mark);
  else clearMark(dataFolder); // only the restart was left to do, or another account has signed in since
}
