/**
 * NAME     updates: offers an update of the app in the notice row
 * PURPOSE  A build that the gateway refuses can be updated from where the refusal is shown.
 * SCOPE    startUpdates, update and the UPDATE action
 */
import { type NoticeAction, showStatus } from "../status.ts";

const WORDS = {
  coming: "The update is on its way.",
  failed: "Couldn’t get the update just now. Try again in a moment.",
  ready: "An update is ready. Restart to use it.",
};

export const UPDATE: NoticeAction = { label: "Update", run: update };

export function startUpdates(): void {
  window.ov.on("update:state", ({ status, required }) => {
    if (status === "error" && required)
      showStatus(WORDS.failed, { kind: "warning", action: UPDATE });
    if (status === "ready")
      showStatus(WORDS.ready, { action: { label: "Restart now", run: update } });
  });
}

export async function update(): Promise<void> {
  const { ok, step, line } = await window.ov.updateRunRequired();
  if (!ok) showStatus(line ?? WORDS.failed, { kind: "warning", action: UPDATE });
  else if (step === "download" || step === "wait") showStatus(WORDS.coming);
}
