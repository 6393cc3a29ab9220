/**
 * NAME     screen: whether the user can see the Notes page, and its marks for something new
 * PURPOSE  What arrives unseen is marked in the sidebar, and a hidden page is not drawn.
 * SCOPE    notesOnScreen, isTabShown, setNotesDot, ntHideConsent
 */
import { byId } from "../elements.ts";
import { pageState } from "../page-state.ts";

export type NotesTab = "thoughts" | "transcript" | "summary" | "sessions";

export function notesOnScreen(): boolean {
  return pageState.windowOpen && !byId("page-notes").hidden;
}

export function isTabShown(tab: NotesTab): boolean {
  return !byId(`nt-${tab}`).hidden;
}

export function setNotesDot(on: boolean): void {
  byId("notes-dot").hidden = !on;
}

export function ntHideConsent(): void {
  byId("nt-consent").hidden = true;
}
