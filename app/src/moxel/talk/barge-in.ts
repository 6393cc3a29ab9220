/**
 * NAME     barge-in: ends what belongs to the previous question when a new one begins
 * PURPOSE  Nothing of an old answer is heard, drawn or reused once the user asks again, however that is.
 * SCOPE    createBargeIn, for `core.questions.onBegin`
 * NOTES    Synchronous on purpose: no event of the old turn can land between the steps.
 */
import type { BeginListener } from "#main/moxel/question/questions.ts";
import { attempt } from "#main/shared/errors.ts";
import type { TurnState } from "./turn-state.ts";

export interface BargeInDeps {
  turn: TurnState;
  /** Records which running work the new turn interrupts. */
  noteHoldOverWork(): void;
  /** Forgets the previous turn's display and screenshot pixels, and closes its teaching board. */
  resetScene(): void;
  /** Drops queued narration lines and the pending end of a lesson. */
  supersedeNarration(): void;
  stopTts(reason: "superseded"): unknown;
  /** True while a task is acting in another app. */
  isRunLive(): boolean;
  /** `keepAct` leaves the pointer of a task that is acting. */
  clearOverlays(how: { keepAct: boolean }): void;
  discardTurnPrefetches(): void;
  /** Releases a file chooser that a request opened. */
  movedOnFromPickers(): unknown;
}

export function createBargeIn(deps: BargeInDeps): BeginListener {
  const { turn } = deps;
  return function bargeIn(_question, { keepOverlay = false }) {
    attempt(() => deps.noteHoldOverWork());
    turn.talkTurnGen += 1;
    turn.ackLive = false;
    turn.stageHeld = false;
    turn.planOverviewSpoken = false;
    attempt(() => deps.resetScene());
    attempt(() => deps.supersedeNarration());
    attempt(() => deps.stopTts("superseded"));
    if (!keepOverlay) attempt(() => deps.clearOverlays({ keepAct: deps.isRunLive() }));
    attempt(() => deps.discardTurnPrefetches());
    attempt(() => deps.movedOnFromPickers());
  };
}
