/**
 * NAME     screen: whether the user can see the Notes page, and its marks for something new
 * PURPOSE  What arrives unseen is marked in the sidebar, and a hidden page is not drawn.
 * SCOPE    notesOnScreen, isTabShown, markNewSummary, isSummaryNew, ntHideConsent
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

/** Marks the page's tab and its entry in the sidebar. */
export function markNewSummary(isNew: boolean): void {
  byId("nt-tab-summary").classList.toggle("has-new", isNew);
  byId("notes-dot").hidden = !isNew;
}

export function isSummaryNew(): boolean {
  return !byId("notes-dot").hidden;
}

export function ntHideConsent(): void {
  byId("nt-consent").hidden = true;
}
