/**
 * NAME     session-restore: makes a saved discussion the page's own again
 * PURPOSE  Its notes can be edited, asked about and continued. The record that it came from is never rewritten.
 * SCOPE    ntRestoreSession
 */
import type { SavedSession, TranscriptTurn } from "#bridge/types/notes.ts";
import { createLog } from "#page/lib/common/log.ts";
import { byId } from "../../elements.ts";
import { pageState } from "../../page-state.ts";
import { showStatus } from "../../status.ts";
import { emptyPanes, leavePage } from "../discussion.ts";
import { ntSetExchanges } from "./record-parts.ts";
import { ntNewPageDiscussion } from "./saving.ts";
import { ntPaintSpeakers } from "../speakers.ts";
import { notes } from "../state.ts";
import { clearStoredSummary, ntPaintSummary, setSummary } from "../summary.ts";
import { ntShowTab } from "../tabs.ts";
import { ntPaintThoughts, scheduleNotesSave } from "../thoughts.ts";

const log = createLog("notes");

/** Its transcript holds only well-formed turns. */
export type LoadedSession = Omit<SavedSession, "transcript"> & { transcript: TranscriptTurn[] };

export function ntRestoreSession(record: LoadedSession): void {
  if (pageState.listening) {
    showStatus("Stop taking notes first, then restore this discussion.", { kind: "warning" });
    return;
  }
  leavePage();
  emptyPanes();
  ntSetExchanges([]);
  window.ov
    .speechRestore(record.id)
    .catch((error: unknown) => log.warn("the transcript was not brought back:", error));
  const { createdAt, title, transcript, speakerSuggestions = [] } = record;
  ntNewPageDiscussion(Date.parse(createdAt) || Date.now(), { restored: true });
  notes.held.isCopy = true;
  Object.assign(notes, {
    sessionTurns: transcript.map((turn) => ({ ...turn })),
    notesText: record.notes,
    notesLoaded: true,
    ntSpeakers: [...speakerSuggestions],
  });
  setSummary(record.aiNotes);
  ntPaintSpeakers();
  ntPaintThoughts();
  ntPaintSummary();
  // What is stored belongs to the discussion that has just left, whose record holds it.
  scheduleNotesSave();
  clearStoredSummary();
  const isByKeyboard = byId("nt-sessions").querySelector(":focus-visible") !== null;
  ntShowTab("thoughts");
  if (isByKeyboard) byId("nt-tab-thoughts").focus(); // the button is hidden now
  showStatus(`Restored: ${title || "discussion"}`);
}
