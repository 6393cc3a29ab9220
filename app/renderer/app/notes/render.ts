/**
 * NAME     render: draws the Notes page as it comes on screen
 * PURPOSE  The page catches up with what it heard while it was hidden.
 * SCOPE    renderNotes, for the Settings window
 */
import { resumeWave } from "../listening/index.ts";
import { readKeptPanes } from "./saved/kept-panes.ts";
import { catchUpNtSessions } from "./saved/sessions-list.ts";
import { isTabShown, markNewSummary, notesOnScreen } from "./screen.ts";
import { ntPaintThoughts, ntSyncThoughts, showThoughtsStatus } from "./thoughts.ts";
import { refreshTranscript } from "./transcript.ts";

export async function renderNotes(): Promise<void> {
  ntSyncThoughts();
  ntPaintThoughts();
  showThoughtsStatus("");
  refreshTranscript();
  if (notesOnScreen() && isTabShown("summary")) markNewSummary(false);
  catchUpNtSessions();
  resumeWave();
  await readKeptPanes();
}
