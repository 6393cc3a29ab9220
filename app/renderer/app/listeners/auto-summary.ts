/**
 * NAME     auto-summary: files a finished summary into its discussion
 * PURPOSE  It arrives without a sound, minutes after the meeting, when the page may hold another one.
 * SCOPE    startAutoSummary
 */
import type { AutoRecap } from "#bridge/types/notes.ts";
import { attempt } from "#page/lib/common/attempt.ts";
import { NotesDiscussion } from "#page/lib/notetaker/discussion/index.ts";
import { SpeakerRename } from "#page/lib/notetaker/speaker-rename.ts";
import { heldFor } from "../notes/discussion.ts";
import { ntSaveDiscussion, saveHeld } from "../notes/saved/saving.ts";
import { isTabShown, markNewSummary, notesOnScreen } from "../notes/screen.ts";
import { ntPaintSpeakers } from "../notes/speakers.ts";
import { notes } from "../notes/state.ts";
import { ntPaintSummary, offerSummaryUpdate, setSummary } from "../notes/summary.ts";
import { teamFeed } from "../team-moxel/team-page.ts";

export function startAutoSummary(): void {
  window.ov.on("notes:auto-recap", receive);
}

function receive({ notes: summary, startedAt, speakers }: AutoRecap): void {
  teamFeed.summaryReady(summary !== "");
  if (!summary) return;
  // 0 stands for the restored discussion that the page shows.
  const held = startedAt === 0 ? notes.held : heldFor(startedAt);
  if (held.parts) {
    const { renamed = [] } = held;
    const labels = SpeakerRename.speakersOf(held.parts.turns);
    if (!held.isSummaryEdited)
      held.parts.summary = renamed.reduce(
        (text, { from, to }) => SpeakerRename.renameInText(text, from, to, labels),
        summary,
      );
    held.parts.speakers = speakers.filter(
      ({ label }) => !renamed.some(({ from }) => from === label),
    );
    void saveHeld(held);
    return;
  }
  if (notes.aiNotesEdited) offerSummaryUpdate();
  else setSummary(summary);
  notes.storedSummary = summary;
  notes.ntSpeakers = NotesDiscussion.stillSuggested(held.discussion, speakers);
  attempt(ntPaintSummary);
  attempt(ntPaintSpeakers);
  void ntSaveDiscussion();
  if (notesOnScreen() && isTabShown("summary")) return;
  markNewSummary(true);
}
