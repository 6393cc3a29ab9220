/**
 * NAME     meeting-turns: adds what is heard in a meeting to the Notes page
 * PURPOSE  The page shows the lines of its own discussion. The main process saves them.
 * SCOPE    startMeetingTurns
 */
import type { CorrectedTurn, LiveTurn } from "#bridge/types/notes.ts";
import { attempt } from "#page/lib/common/attempt.ts";
import { notes } from "../notes/state.ts";
import { paintNoSummary } from "../notes/summary.ts";
import { correctRow, ntAppendTurn } from "../notes/transcript.ts";

/** As many as the main process keeps. */
const MAX_SESSION_TURNS = 6_000;

export function startMeetingTurns(): void {
  const { ov } = window;
  ov.on("speech:turn", addTurn);
  ov.on("speech:turn-corrected", correctTurn);
}

/** The last words of a meeting can arrive after the page has gone on to another discussion. */
function addTurn(live: LiveTurn): void {
  const { screenName: _shown, discussion, ...turn } = live;
  if (discussion !== notes.held.id) return;
  const { sessionTurns: turns } = notes;
  // Keeps the spoken order. A long sentence of one side can arrive after a short reply to it.
  const before = turns.findLastIndex(({ startedAt }) => startedAt <= turn.startedAt);
  notes.sessionTurns = turns.toSpliced(before + 1, 0, turn).slice(-MAX_SESSION_TURNS);
  attempt(() => ntAppendTurn(live));
  attempt(paintNoSummary);
}

function correctTurn(corrected: CorrectedTurn): void {
  const { channel, ts, text } = corrected;
  const live = notes.sessionTurns.findLast((turn) => turn.ts === ts && turn.channel === channel);
  if (!live) return;
  live.text = text;
  attempt(() => correctRow(corrected));
}
