/**
 * NAME     session-restore: makes a saved discussion the page's own again
 * PURPOSE  Its notes can be edited and asked about. It keeps its record, and the next recording puts it away.
 * SCOPE    ntRestoreSession
 */
import type { SavedSession } from "#bridge/types/notes.ts";
import { byId } from "../../elements.ts";
import { pageState } from "../../page-state.ts";
import { showStatus } from "../../status.ts";
import { putAway, showSaved } from "../discussion.ts";
import { savesAnswered } from "./saving.ts";
import { notes } from "../state.ts";
import { ntShowTab } from "../tabs.ts";

export async function ntRestoreSession({
  id,
  title,
}: Pick<SavedSession, "id" | "title">): Promise<void> {
  if (pageState.listening) {
    showStatus("Stop taking notes first, then restore this discussion.", { kind: "warning" });
    return;
  }
  if (notes.held.id !== id) {
    putAway();
    await savesAnswered();
    await window.ov.speechRestore(id);
    if (!(await showSaved(id))) return;
  }
  const isByKeyboard = byId("nt-sessions").querySelector(":focus-visible") !== null;
  ntShowTab("thoughts");
  if (isByKeyboard) byId("nt-tab-thoughts").focus(); // the button is hidden now
  showStatus(`Restored: ${title || "discussion"}`);
}
