/**
 * NAME     delete-account: the Account page's Delete account button
 * PURPOSE  Starts the deletion. The main process asks for confirmation on a card and does the rest.
 * SCOPE    bindDeleteAccount
 */
import { createLog } from "#page/lib/common/log.ts";
import { byId } from "../elements.ts";
import { STOP_NOTES_NOTICE } from "../listening/index.ts";
import { flushCommits } from "../saving/index.ts";
import { showStatus } from "../status.ts";
import { refreshAccount } from "./page.ts";

const log = createLog("account");

const REFUSALS: ReadonlyMap<string, string> = new Map([
  ["signed-out", "Sign in first, then delete your account."],
  ["notes_running", "Stop taking notes before you delete your account."],
]);

export function bindDeleteAccount(): void {
  byId("managed-delete").addEventListener("click", () => void deleteAccount());
}

async function deleteAccount(): Promise<void> {
  await flushCommits();
  const answer = await window.ov.authDeleteAccount().catch((error: unknown) => {
    log.warn("deletion did not start:", error);
    return { ok: false, reason: "failed" } as const;
  });
  if (answer.ok || answer.reason === "busy") return; // its cards are already shown
  const message = REFUSALS.get(answer.reason) ?? "Couldn’t start deleting your account. Try again.";
  showStatus(message, {
    sticky: true,
    kind: "warning",
    ...(answer.reason === "notes_running" && { key: STOP_NOTES_NOTICE }),
  });
  await refreshAccount();
}
