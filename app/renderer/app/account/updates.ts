/**
 * NAME     updates: offers an update of the app in the notice row
 * PURPOSE  A build that the gateway refuses can be updated from where the refusal is shown.
 * SCOPE    startUpdates, update, the UPDATE action
 */
import { UPDATE_NOTICE, UPDATE_WORDS } from "#page/lib/words/update-words.ts";
import { clearNotice, type NoticeAction, showStatus } from "../status.ts";

export const UPDATE: NoticeAction = { label: "Update", run: update };

export function startUpdates(): void {
  window.ov.on("update:state", ({ status, required }) => {
    if (status === "checking") clearNotice(UPDATE_NOTICE); // the last check's result
    if (status === "error" && required)
      showStatus(UPDATE_WORDS.failed, { kind: "warning", action: UPDATE });
    if (status === "ready")
      showStatus(UPDATE_WORDS.ready, { action: { label: UPDATE_WORDS.restart, run: update } });
  });
}

export async function update(): Promise<void> {
  const { ok, step, line } = await window.ov.updateRunRequired();
  if (!ok) showStatus(line ?? UPDATE_WORDS.failed, { kind: "warning", action: UPDATE });
  else if (step === "download" || step === "wait") showStatus(UPDATE_WORDS.coming);
}
