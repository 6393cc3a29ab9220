/**
 * NAME     wire-delete-account: Delete account, and who may sign out
 * PURPOSE  a deletion that its owner confirmed is finished, also after a quit; a discussion being recorded is not cut off
 * SCOPE    services.deleteOffered, deleteAccount and canSignOut, for the account's channels
 */
import { readMark, clearMark, settleConfirmed } from "#main/services/auth/account-delete/mark.ts";
import { createDeleteDesk, type DeleteDesk } from "./account-delete.ts";
import type { Root } from "./root.ts";

let desk: DeleteDesk | null = null;
/** A session that the gateway has ended since tells that the deletion went through. */
let wasSignedIn = false;

export function onReady(root: Root): void {
  const { services, dataFolder } = root;
  settleConfirmed(dataFolder);
  wasSignedIn = services.auth?.status().signedIn ?? false;
  const mine = (desk = createDeleteDesk(root));
  services.deleteOffered = () => mine._deleteOffered();
  services.deleteAccount = () => mine._startAccountDelete();
  services.canSignOut = () =>
    services.busy?.notes?.() ? { ok: false, error: "notes_running" } : { ok: true };
  services.auth?.onUsage((usage) => mine.hearUsage(usage));
  root.onAccountMove("asks", () => mine.dropAsk());
}

export function onHome({ dataFolder }: Root): void {
  const mark = readMark(dataFolder);
  if (!mark) return;
  // Signed out before the quit: only the restart was left to do.
  if (wasSignedIn) void desk?.resume(mark);
  else clearMark(dataFolder);
}
