/**
 * NAME     wire-delete: Delete account, and who may sign out
 * PURPOSE  a deletion that its owner confirmed is finished, also after a quit; a discussion being recorded is not cut off
 * SCOPE    services.deleteOffered, deleteAccount and canSignOut, for the account's channels
 */
import { clearMark, readMark, settleConfirmed } from "#main/services/auth/account-delete/mark.ts";
import { createDeleteDesk } from "./delete.ts";
import type { Root } from "../root.ts";

declare module "../state.ts" {
  interface Services {
    /** There while a deletion that a quit cut short waits to be finished. */
    resumeDeletion: () => Promise<void>;
  }
}

export function onReady(root: Root): void {
  const { services, dataFolder } = root;
  const desk = createDeleteDesk(root);
  services.deleteOffered = () => desk._deleteOffered();
  services.deleteAccount = () => desk._startAccountDelete();
  services.canSignOut = () =>
    services.busy?.notes?.() ? { ok: false, error: "notes_running" } : { ok: true };
  services.auth?.onUsage((usage) => desk.hearUsage(usage));
  root.onAccountMove("asks", () => desk.dropAsk());

  settleConfirmed(dataFolder);
  const mark = readMark(dataFolder);
  if (!mark) return;
  // Asked now: a session that the gateway ends from here on tells that the deletion went through.
  const folder = services.settings?.currentAccountNamespace() ?? mark.ns;
  const isStillIn = services.auth?.status().signedIn && folder === mark.ns;
  if (isStillIn) services.resumeDeletion = () => desk.resume(mark);
  else clearMark(dataFolder); // only the restart was left to do, or somebody else has signed in since
}

/** Its cards need a place to stand. */
export function onHome({ services }: Root): void {
  void services.resumeDeletion?.();
}
