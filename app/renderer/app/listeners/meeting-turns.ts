/**
 * NAME     meeting-turns: adds what is heard in a meeting to the Notes page
 * PURPOSE  Every line reaches the record of the discussion in which it was said.
 * SCOPE    startMeetingTurns
 */
import type { CorrectedTurn, LiveTurn, TranscriptTurn } from "#bridge/types/notes.ts";
import { attempt } from "#page/lib/common/attempt.ts";
import { SpeakerRename } from "#page/lib/notetaker/speaker-rename.ts";
import { noteChange } from "../notes/saved/autosave.ts";
import { heldFor } from "../notes/discussion.ts";
import { saveHeld } from "../notes/saved/saving.ts";
import { notes } from "../notes/state.ts";
import { paintNoSummary } from "../notes/summary.ts";
import { correctRow, ntAppendTurn } from "../notes/transcript.ts";

/** As many as the main process keeps. With fewer, rewriting a long meeting's record would drop its beginning. */
export const MAX_SESSION_TURNS = 6_000;

export function startMeetingTurns(): void {
  const { ov } = window;
  ov.on("speech:turn", addTurn);
  ov.on("speech:turn-corrected", correctTurn);
}

function addTurn(live: LiveTurn): void {
  const { screenName: _shown, discussion, ...turn } = live;
  const held = heldFor(discussion);
  if (held.parts) {
    // The last words of a meeting can arrive after the page has gone on to another discussion.
    for (const { from, to } of held.renamed ?? []) SpeakerRename.renameTurns([turn], from, to);
    held.parts.turns = withTurn(held.parts.turns, turn);
    void saveHeld(held);
    return;
  }
  notes.sessionTurns = withTurn(notes.sessionTurns, turn).slice(-MAX_SESSION_TURNS);
  noteChange();
  attempt(() => ntAppendTurn(live));
  attempt(paintNoSummary);
}

/** Keeps the spoken order. A long sentence of one side can arrive after a short reply to it. */
function withTurn(turns: readonly TranscriptTurn[], turn: TranscriptTurn): TranscriptTurn[] {
  const before = turns.findLastIndex(({ startedAt }) => startedAt <= turn.startedAt);
  return turns.toSpliced(before + 1, 0, turn);
}

function correctTurn(corrected: CorrectedTurn): void {
  const { channel, ts, text } = corrected;
  const isIt = (turn: TranscriptTurn) => turn.ts === ts && turn.channel === channel;
  const live = notes.sessionTurns.findLast(isIt);
  if (live) {
    live.text = text;
    noteChange();
    attempt(() => correctRow(corrected));
    return;
  }
  for (const held of notes.earlier) {
    const turn = held.parts?.turns.findLast(isIt);
    if (!turn) continue;
    turn.text = text;
    void saveHeld(held);
  }
}
