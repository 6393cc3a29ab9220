/**
 * NAME     auto-summary: shows a finished summary
 * PURPOSE  It arrives without a sound, minutes after the meeting. The main process has saved it, also when the page holds
 *          another discussion by then.
 * SCOPE    startAutoSummary
 */
import type { AutoRecap } from "#bridge/types/notes.ts";
import { attempt } from "#page/lib/common/attempt.ts";
import { isTabShown, markNewSummary, notesOnScreen } from "../notes/screen.ts";
import { ntPaintSpeakers } from "../notes/speakers.ts";
import { notes } from "../notes/state.ts";
import { takeSummary } from "../notes/summary.ts";
import { teamFeed } from "../team-moxel/team-page.ts";

export function startAutoSummary(): void {
  window.ov.on("notes:auto-recap", receive);
}

function receive({ id, notes: summary, speakers }: AutoRecap): void {
  teamFeed.summaryReady(summary !== "");
  if (!summary || id !== notes.held.id) return;
  notes.ntSpeakers = speakers;
  attempt(() => takeSummary(summary));
  attempt(ntPaintSpeakers);
  if (notesOnScreen() && isTabShown("summary")) return;
  markNewSummary(true);
}
